// Style sheets are imported for their effect; the build gathers them into one file.
declare module '*.css';

// A picture is imported as a data address.
declare module '*.svg' {
  const address: string;
  export default address;
}

// A font is imported as the address of its copy in the build.
declare module '*.ttf' {
  const address: string;
  export default address;
}
