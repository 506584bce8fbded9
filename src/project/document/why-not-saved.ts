import { isSilence } from '@/protocol/silent-drives';
import type { TextKey } from '@/texts/text-keys';

const FULL = 'editor.project.not_saved.full';
const reasons: Record<string, TextKey> = {
  ENOSPC: FULL,
  EDQUOT: FULL,
  QuotaExceededError: FULL,
  EROFS: 'editor.project.not_saved.protected',
  EACCES: 'editor.project.not_saved.protected',
  EPERM: 'editor.project.not_saved.protected',
  EBUSY: 'editor.project.not_saved.busy',
  ENOENT: 'editor.project.not_saved.gone',
  ENOTDIR: 'editor.project.not_saved.gone',
};

/** What keeps a disk from taking something, if the error tells. */
export function whyNotSaved(error: unknown): TextKey | undefined {
  if (isSilence(error)) return 'drive.no_answer';
  const { code, name } = Object(error) as { code?: string; name?: string };
  return reasons[code ?? ''] ?? reasons[name ?? ''];
}

/** Only where that is the reason: of a job, also the machine's port may be gone or forbidden. */
export const diskFull = (error: unknown): TextKey | undefined => (whyNotSaved(error) === FULL ? FULL : undefined);
