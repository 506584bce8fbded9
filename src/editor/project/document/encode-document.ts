import { jsonPiecesOf } from '@/cloud/write-in-parts';
import { stringifyObject } from '@/pages/shared';
import type { ProjectDocument } from './project-document';

const PIECE = 1 << 19;
const LONGEST_TURN = 30;
const PLACE = '"displays":[]';
/** Members that may be pictures of many megabytes. */
const LARGE_MEMBERS = ['base64', 'originBase64', 'dPath'];

const nextTurn = () => new Promise(resolve => setTimeout(resolve));

/** The text of the value, in pieces that are made in no time. */
function* piecesOf(value: Record<string, unknown>): Generator<string> {
  const large = LARGE_MEMBERS.filter(key => typeof value[key] === 'string' && (value[key] as string).length > PIECE);
  if (!large.length) {
    yield stringifyObject(value);
    return;
  }
  const rest = { ...value };
  for (const key of large) delete rest[key];
  yield '{';
  for (const key of large) {
    const text = value[key] as string;
    yield `"${key}":`;
    yield* jsonPiecesOf(text);
    yield ',';
  }
  yield stringifyObject(rest).slice(1);
}

function* textOf(document: ProjectDocument): Generator<string> {
  const { canvasId, canvas, ...rest } = document;
  const [head, tail] = splitOnce(stringifyObject({ canvasId, canvas: [], ...rest }), '"canvas":[]');
  yield `${head}"canvas":[`;
  for (const [index, { displays, ...record }] of canvas.entries()) {
    const { id, title, layerData, groupData, ...more } = record;
    const [before, after] = splitOnce(
      stringifyObject({ id, title, layerData, groupData, displays: [], ...more }),
      PLACE,
    );
    yield `${index ? ',' : ''}${before}"displays":[`;
    for (const [i, display] of displays.entries()) {
      if (i) yield ',';
      yield* piecesOf(display);
    }
    yield `]${after}`;
  }
  yield `]${tail}`;
}

/** Quotes inside a text are escaped: only the member itself can be found. */
function splitOnce(text: string, mark: string): [string, string] {
  const start = text.indexOf(mark);
  return [text.slice(0, start), text.slice(start + mark.length)];
}

/**
 * The document's text as UTF-8, in parts of about a given size. The page gets its turn in between: pictures of hundreds
 * of megabytes would hold it up otherwise.
 */
export async function* encodeDocument(
  document: ProjectDocument,
  partSize = 2 * PIECE,
): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  const encoder = new TextEncoder();
  let began = performance.now();
  let waiting: string[] = [];
  let length = 0;
  for (const piece of textOf(document)) {
    waiting.push(piece);
    length += piece.length;
    if (length >= partSize) {
      yield encoder.encode(waiting.join(''));
      waiting = [];
      length = 0;
    }
    if (performance.now() - began < LONGEST_TURN) continue;
    await nextTurn();
    began = performance.now();
  }
  yield encoder.encode(waiting.join(''));
}
