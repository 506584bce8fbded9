/*
 * Turns the kinds and counts of what an import left out into warnings for the user. Kinds are
 * grouped under the texts in PARTS and told in one message for the file, while damage gets a
 * message of its own.
 */
import { DAMAGE } from '@/canvas/formats/svg-import/clean-svg';
import { useMessageStore } from '@/platform/message-store';
import { t, type TextKey } from '@/texts';

/**
 * Several kinds may share a text. A kind without an entry here is still told, as 'other'.
 */
const PARTS: Record<string, TextKey> = {
  ...Object.fromEntries(['TEXT', 'MTEXT', 'ATTRIB', 'ATTDEF'].map(kind => [kind, 'editor.import.parts.text'] as const)),
  DIMENSION: 'editor.import.parts.dimension',
  POINT: 'editor.import.parts.point',
  BLOCK: 'editor.import.parts.reference',
  use: 'editor.import.parts.reference',
  image: 'editor.import.parts.picture',
  marker: 'editor.import.parts.marker',
  clip: 'editor.import.parts.clip',
  flowRoot: 'editor.import.parts.text',
  pattern: 'editor.import.parts.pattern',
  effect: 'editor.import.parts.effect',
  animation: 'editor.import.parts.animation',
  decoration: 'editor.import.parts.decoration',
};

function tell(contentI18nKey: TextKey, contentI18nArgs: Record<string, string>): void {
  useMessageStore().pushMessage({
    key: crypto.randomUUID(),
    type: 'warning',
    contentI18nKey,
    contentI18nArgs,
    options: { duration: 8000, keepAliveOnHover: true },
  });
}

/** Says what a file held that could not be shown. Nothing vanishes without a word. */
export function tellLeftOut(name: string, omitted: ReadonlyMap<string, number> | undefined): void {
  // Counted by text, not by kind: 2 TEXT and 3 MTEXT become one entry of 5.
  const counts = new Map<TextKey, number>();
  for (const [kind, count] of omitted ?? []) {
    if (kind === DAMAGE) {
      tell('editor.import.damaged', { name });
      continue;
    }
    const key = PARTS[kind] ?? 'editor.import.parts.other';
    counts.set(key, (counts.get(key) ?? 0) + count);
  }
  // Nothing was omitted, or only damage, which has been told already.
  if (!counts.size) return;
  const parts = [...counts].map(([key, count]) => t(key, { count })).join(', ');
  tell('editor.import.left_out', { name, parts });
}
