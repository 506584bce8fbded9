export type LogLevel = 'log' | 'debug' | 'info' | 'warn' | 'error';

/** A stored regular expression; nothing in it means no filter. */
export interface LogFilter {
  source?: string;
  flags?: string;
}

/** Without "g" and "y": they would make a pattern skip every other line. Fails when the pattern is none. */
export const compileLogFilter = (filter: LogFilter | null | undefined): RegExp | undefined =>
  filter?.source ? new RegExp(filter.source, (filter.flags ?? '').replaceAll(/[gy]/g, '')) : undefined;

const asWritten = (value: unknown) => (value instanceof Error ? (value.stack ?? String(value)) : value);

export const textOfLogged = (value: unknown): string => {
  const written = asWritten(value);
  if (typeof written === 'string') return written;
  try {
    return JSON.stringify(written, (_, part) => asWritten(part)) ?? String(written);
  } catch {
    return String(value);
  }
};

/** Whether a line with these parts passes the filter. It is looked at as a whole: any part may hold what is to be hidden. */
export const isLogLineWanted = (filter: RegExp | undefined, args: unknown[]): boolean =>
  !filter || filter.test(args.map(textOfLogged).join(' '));
