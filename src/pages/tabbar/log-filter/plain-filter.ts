import rewritePattern from 'regexpu-core';
import type { LogFilter } from '@/protocol/log-filter';
import { EXPRESSION_FLAGS } from './filter-expression';

/** The same expression for engines that don't know how to heed case in a part of it only, as the host's. */
export function toPlainFilter(source: string): LogFilter {
  let flags = EXPRESSION_FLAGS;
  const plain = rewritePattern(source, flags, {
    modifiers: 'transform',
    onNewFlags: (needed: string) => (flags = needed),
  });
  return { source: plain, flags };
}
