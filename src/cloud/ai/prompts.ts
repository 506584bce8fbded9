import { logger } from '@/platform/logger';
import { defaultLangKey, loadResource } from './remote-texts';

type Prompts = Record<string, string[]>;

let prompts: Prompts = {};

/** Loads ideas for descriptions in a language. Fails when there are none, also in English. */
export async function initPromptConfig(language: string): Promise<void> {
  const all = await loadResource<Record<string, Prompts>>('mindloom/config/prompts.json');
  const found = [all[language], all[defaultLangKey]].find(table => table?.def);
  if (!found) throw new Error('There are no ideas for descriptions.');
  prompts = found;
}

export function getRandomPrompt(key: string): string {
  const list = prompts[key] ?? prompts.def ?? [];
  return list[Math.floor(Math.random() * list.length)] ?? '';
}

let forbidden: Promise<string[]> | undefined;

/** Words that the service refuses. None as long as they can't be had: the service itself checks, too. */
const loadForbiddenWords = async (): Promise<string[]> => {
  forbidden ??= loadResource<string[]>('mindloom/forbiddenwords.json');
  try {
    return await forbidden;
  } catch (error) {
    logger.warn('=> AI: forbidden words', error);
    forbidden = undefined;
    return [];
  }
};

/** Whether one of the words stands in a text as a whole word. */
export function containsWord(text: string, words: readonly string[]): boolean {
  const reduced = ` ${(text.match(/[1-9a-zA-Z\u4e00-\u9fa5]+/g) ?? []).join(' ')} `;
  return words.some(word => word && reduced.includes(` ${word} `));
}

export const hasForbiddenWords = async (text: string): Promise<boolean> =>
  containsWord(text, await loadForbiddenWords());
