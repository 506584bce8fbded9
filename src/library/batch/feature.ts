import type { Feature } from '@/project/feature';

/** One design becomes many: texts and pictures come from a table. */
export const batchDesigns: Feature = {};
