/** What a value may cost a log line. */
export interface LogLimits {
  depth: number;
  /** Members kept of each object and list. */
  breadth: number;
}

const SECRET_NAME = /token|passw|pwd|secret|authorization|^ut$|^cookie$/i;
const SECRET_PARAMETER = /([?&](?:[\w.-]*(?:token|passw(?:or)?d|pwd|secret)|ut)=)[^&#\s"]+/gi;
/** A member of an object that was written as JSON before. */
const SECRET_MEMBER = /("(?:[^"\\]{0,40}(?:token|passw|pwd|secret)[^"\\]{0,40}|ut)"\s*:\s*")(?:[^"\\]|\\.)+/gi;
/** A link that opens the application may hold a login, encoded with all else that it asks for. */
const SECRET_LINK = /(\bkvxapp:\/\/[^?\s"]*\?)[^\s"]+/gi;
/** Pictures travel as texts of many millions. */
const LONGEST_TEXT = 10_000;
const HIDDEN = '***';

const isPlain = (value: object) => {
  const prototype: unknown = Object.getPrototypeOf(value);
  return prototype === null || Object.getPrototypeOf(prototype as object) === null;
};

function toLogText(text: string): string {
  const left = text.length - LONGEST_TEXT;
  const shown = left > 0 ? `${text.slice(0, LONGEST_TEXT)}... ${left} more characters.` : text;
  return [SECRET_PARAMETER, SECRET_MEMBER, SECRET_LINK].reduce(
    (rest, secret) => rest.replace(secret, `$1${HIDDEN}`),
    shown,
  );
}

/** A copy that can be written anywhere: secrets hidden, cycles and everything beyond the limits cut. */
export function toLogValue(value: unknown, limits: LogLimits = { depth: 5, breadth: 20 }): unknown {
  const { breadth } = limits;
  const parents: object[] = [];

  const convert = (item: unknown): unknown => {
    if (typeof item === 'string') return toLogText(item);
    if (typeof item === 'function' || typeof item === 'symbol') return undefined;
    if (typeof item !== 'object' || item === null) return item;
    if (parents.includes(item)) return '[Circular]';
    if (item instanceof Error) return { name: item.name, message: convert(item.message), stack: convert(item.stack) };
    if (!Array.isArray(item) && !isPlain(item)) return undefined;
    if (parents.length >= limits.depth) return Array.isArray(item) ? `[${item.length} items]` : '[Object]';
    parents.push(item);
    const copy = Array.isArray(item) ? convertList(item) : convertRecord(item as Record<string, unknown>);
    parents.pop();
    return copy;
  };

  const convertList = (list: unknown[]) => {
    const kept = list
      .slice(0, breadth)
      .map(convert)
      .filter(item => item !== undefined);
    if (list.length > breadth) kept.push(`... ${list.length - breadth} more data.`);
    return kept;
  };

  const convertRecord = (record: Record<string, unknown>) => {
    const copy: Record<string, unknown> = {};
    const left: string[] = [];
    let count = 0;
    for (const [key, member] of Object.entries(record)) {
      if (count === breadth) {
        left.push(key);
        continue;
      }
      const isSecret = SECRET_NAME.test(key) && typeof member === 'string' && member !== '';
      const converted = isSecret ? HIDDEN : convert(member);
      if (converted === undefined) continue;
      Object.defineProperty(copy, key, { value: converted, enumerable: true, writable: true, configurable: true });
      count++;
    }
    if (left.length > 0) copy['... more'] = left.slice(0, breadth);
    return copy;
  };

  return convert(value);
}
