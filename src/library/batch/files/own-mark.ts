import { digestOf, type Content } from '../data/contents';

/**
 * A table goes out with what the template shows itself, and may come back when that has long been changed. Such files say
 * so behind their end, where nobody else reads. One that was worked on, or is meant for another variable, is a file like
 * any other.
 */
const MARK = /<!--([\d,]+)-->$/;
const LONGEST = 150;

const write = async (content: Blob, variableId: string) => `<!--${await digestOf(new Blob([content, variableId]))}-->`;

export const markAsOwn = async (content: Content, variableId: string): Promise<Content> =>
  new Blob([content, await write(content, variableId)], { type: content.type });

/** What went out, without its mark; nothing for any other file. */
export async function readOwn(file: Blob, variableId: string, type: string): Promise<Content | undefined> {
  const [mark] = MARK.exec(await file.slice(-LONGEST).text()) ?? [];
  const content = mark && file.slice(0, -mark.length, type);
  return content && mark === (await write(content, variableId)) ? content : undefined;
}
