import { stringifyObject } from '@/pages/shared';
import type { ProjectDocument } from './project-document';

const LONGEST_TURN = 40;
const PLACE = '"displays":[]';

const nextTurn = () => new Promise(resolve => setTimeout(resolve));

/**
 * The document's text as UTF-8. Elements are written one by one and the page gets its turn in between: pictures of
 * hundreds of megabytes would hold it up otherwise.
 */
export async function encodeDocument(document: ProjectDocument): Promise<Uint8Array<ArrayBuffer>> {
  const encoder = new TextEncoder();
  const parts: Uint8Array<ArrayBuffer>[] = [];
  let began = performance.now();
  const write = async (text: string) => {
    parts.push(encoder.encode(text));
    if (performance.now() - began < LONGEST_TURN) return;
    await nextTurn();
    began = performance.now();
  };

  const { canvasId, canvas, ...rest } = document;
  const whole = stringifyObject({ canvasId, canvas: [], ...rest });
  const [head, tail] = splitOnce(whole, '"canvas":[]');
  await write(`${head}"canvas":[`);
  for (const [index, { displays, ...record }] of canvas.entries()) {
    const { id, title, layerData, groupData, ...more } = record;
    const text = stringifyObject({ id, title, layerData, groupData, displays: [], ...more });
    const [before, after] = splitOnce(text, PLACE);
    await write(`${index ? ',' : ''}${before}"displays":[`);
    for (const [i, display] of displays.entries()) await write((i ? ',' : '') + stringifyObject(display));
    await write(`]${after}`);
  }
  await write(`]${tail}`);

  const bytes = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
  let offset = 0;
  for (const part of parts) {
    bytes.set(part, offset);
    offset += part.length;
  }
  return bytes;
}

/** Quotes inside a text are escaped: only the member itself can be found. */
function splitOnce(text: string, mark: string): [string, string] {
  const start = text.indexOf(mark);
  return [text.slice(0, start), text.slice(start + mark.length)];
}
