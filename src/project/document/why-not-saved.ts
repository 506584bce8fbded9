import { isSilence } from '@/protocol/silent-drives';
import type { TextKey } from '@/texts/text-keys';

const reasons: Record<string, TextKey> = {
  ENOSPC: 'editor.project.not_saved.full',
  EDQUOT: 'editor.project.not_saved.full',
  QuotaExceededError: 'editor.project.not_saved.full',
  EROFS: 'editor.project.not_saved.protected',
  EACCES: 'editor.project.not_saved.protected',
  EPERM: 'editor.project.not_saved.protected',
  ENOENT: 'editor.project.not_saved.gone',
  ENOTDIR: 'editor.project.not_saved.gone',
};

/** What keeps a disk from taking something, if the error tells. */
export function whyNotSaved(error: unknown): TextKey | undefined {
  if (isSilence(error)) return 'drive.no_answer';
  const { code, name } = Object(error) as { code?: string; name?: string };
  return reasons[code ?? ''] ?? reasons[name ?? ''];
}
