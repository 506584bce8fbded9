export type { SerializedProject, TabRecord, TabRequest } from '@/protocol/tabs';

export const UNTITLED = 'Untitled';
const EXTENSION = '.kvx';

/**
 * `lamp.kvx` gives `lamp`; an absent name, an empty one or `.kvx` alone gives UNTITLED.
 */
export const toTabName = (name?: string): string =>
  (name?.endsWith(EXTENSION) ? name.slice(0, -EXTENSION.length) : name) || UNTITLED;
