/** As people compare names: however they were typed, with or without capitals, spaces and wide letters. */
const plain = (text: string) => text.normalize('NFKC').toLocaleLowerCase().replaceAll(/\s/g, '');

/** Whether a name contains what is looked for. */
export function hasInName(wanted: string, ...names: (string | undefined)[]): boolean {
  const text = plain(wanted);
  return names.some(name => plain(name ?? '').includes(text));
}
