import { logger } from '@/platform/logger';
import type { TextTree } from './text-tree';

type Loader = () => Promise<unknown>;
/** The texts that the project adds itself stand apart: no pack of texts can take them away. */
type Kind = 'own' | 'base' | 'main';

const files = import.meta.glob('./locales/*/*.json', { import: 'default' }) as Record<string, Loader>;

/** Languages that have a built-in catalogue. */
const builtInLanguages = new Set(Object.keys(files).map(path => path.split('/')[2]));

/** A built-in catalogue; an empty one, and a line in the log, when there is none or it can't be loaded. */
export async function loadCatalogue(kind: Kind, language: string): Promise<TextTree> {
  const path = `./locales/${language}/${kind}.json`;
  const load = Object.hasOwn(files, path) ? files[path] : undefined;
  const name = kind === 'base' ? '' : 'l10n ';
  if (!load) {
    // Four languages have no base catalogue: their own texts hold what it would say.
    if (builtInLanguages.has(language)) return {};
    logger.warn(`${name ? `${name}language` : 'Language'} file not found for ${language}`);
    return {};
  }
  try {
    return (await load()) as TextTree;
  } catch (error) {
    logger.error(`Failed to load ${name}language file for ${language}`, error);
    return {};
  }
}
