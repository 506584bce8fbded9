import { diskFull } from '@/project/document/why-not-saved';
import type { TextKey } from '@/texts';

/** The text that tells why there is nothing to send. An extension rejects with its key. */
export const whyNoJob = (error: unknown): TextKey =>
  (error as { key?: TextKey } | undefined)?.key ?? diskFull(error) ?? 'device.job.not_built';
