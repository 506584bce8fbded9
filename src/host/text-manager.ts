/** The texts that the host itself shows, as a page last sent them. */
export class TextManager {
  private catalogue: unknown;

  updateLanguage(data: unknown): void {
    this.catalogue = data;
  }

  /** Looks a dotted key up; gives nothing when it is missing. */
  t(key: string): string | undefined {
    let value: unknown = this.catalogue;
    for (const part of key.split('.')) {
      if (typeof value !== 'object' || value === null || !Object.hasOwn(value, part)) return undefined;
      value = (value as Record<string, unknown>)[part];
    }
    return typeof value === 'string' && value !== '' ? value : undefined;
  }
}
