/*
 * Puts a wait into translated words, with minutes only from 60 seconds on.
 */
import { t } from '@/texts';

/** Seconds in words: "1 min 15 s". */
export function formatWaitTime(wait = 0): string {
  const seconds = `${Math.floor(wait % 60)} ${t('editor.v1_0.seconds')}`;
  return wait < 60 ? seconds : `${Math.floor(wait / 60)} ${t('editor.v1_0.minutes')} ${seconds}`;
}
