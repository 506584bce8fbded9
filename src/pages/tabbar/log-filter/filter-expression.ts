import { escapeRegExp } from 'lodash-es';

/** What a condition does besides looking for its text. */
export const LogFilterTag = { CASE: 'CASE', WHOLE: 'WHOLE', REXP: 'REXP', INVERT: 'INVERT' } as const;
export type LogFilterTag = (typeof LogFilterTag)[keyof typeof LogFilterTag];

export const LogFilterLogic = { AND: 'AND', OR: 'OR' } as const;
export type LogFilterLogic = (typeof LogFilterLogic)[keyof typeof LogFilterLogic];

export interface LogCondition {
  log: string;
  tags: LogFilterTag[];
}

const toPattern = ({ log, tags }: LogCondition): string => {
  const text = tags.includes(LogFilterTag.REXP) ? log : escapeRegExp(log);
  const whole = tags.includes(LogFilterTag.WHOLE) ? `\\b${text}\\b` : text;
  return tags.includes(LogFilterTag.CASE) ? `(?-i:${whole})` : whole;
};

/** Letters count alike in either case, and a record may have several lines. */
export const EXPRESSION_FLAGS = 'is';

/** The regular expression of a tab's conditions; nothing without any. */
export function composeExpression(conditions: LogCondition[], logic: LogFilterLogic = 'OR'): string | undefined {
  if (conditions.length === 0) return undefined;
  const patterns = conditions.map(condition => ({
    pattern: toPattern(condition),
    isHidden: condition.tags.includes(LogFilterTag.INVERT),
  }));
  const hide = (pattern: string) => `(?!.*${pattern})`;
  if (logic === LogFilterLogic.AND) {
    const parts = patterns.map(({ pattern, isHidden }) => (isHidden ? hide(pattern) : `(?=.*${pattern})`));
    return `^${parts.join('')}.*$`;
  }
  const hidden = patterns.filter(({ isHidden }) => isHidden).map(({ pattern }) => hide(pattern));
  const shown = patterns.filter(({ isHidden }) => !isHidden).map(({ pattern }) => pattern);
  return hidden.length > 0 ? `^${hidden.join('')}(?=.*(?:${shown.join('|')})).*$` : shown.join('|');
}
