/** A stored regular expression; nothing in it means no filter. */
export interface LogFilter {
  source?: string;
  flags?: string;
}

/** Without "g" and "y": they would make a pattern skip every other line. Fails when the pattern is none. */
export const compileLogFilter = (filter: LogFilter | null | undefined): RegExp | undefined =>
  filter?.source ? new RegExp(filter.source, (filter.flags ?? '').replaceAll(/[gy]/g, '')) : undefined;

export const textOfLogged = (value: unknown): string => {
  if (typeof value === 'string') return value;
  if (value instanceof Error) return value.stack ?? String(value);
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
};
