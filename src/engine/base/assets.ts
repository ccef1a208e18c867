// The files that come with the program, such as its fonts. Whoever starts the engine says how they are read.

/** `address` is the file's path below resources/, as "fonts/Carlito-Bold.ttf". */
type AssetReader = (address: string) => Promise<Uint8Array>;

let read: AssetReader | undefined;

export function setAssetReader(reader: AssetReader): void {
  read = reader;
}

/** Reads the file anew at every call. */
export async function readAsset(address: string): Promise<Uint8Array> {
  try {
    return await read!(address);
  } catch (cause) {
    throw new Error('A font that comes with this app could not be loaded.', { cause });
  }
}
