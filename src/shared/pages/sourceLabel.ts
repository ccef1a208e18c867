/** What a file is called in a list of files to combine. Of several with one name, it also tells which. */
export function sourceLabel(names: string[], position: number): string {
  const name = names[position]!;
  return name && names.filter(other => other === name).length > 1 ? `${name} (file ${position + 1})` : name;
}
