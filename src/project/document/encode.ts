import { isPlainRecord } from '@/canvas/model/deep-copy';
import { stringifyObject } from '@/platform/files/map-json';
import { readContentText } from '@/platform/files/read-file';
import { CloudFileParser } from '@/recovery/copy-records';
import { projectSource } from '@/recovery/project-source';
import { isLongText, jsonPiecesOf, toBytes, type StoredPart } from '@/recovery/write-in-parts';
import type { ProjectDocument } from './project-document';

const LONGEST_TURN = 30;
/** Members that may be pictures of many megabytes. */
const LARGE_MEMBERS = ['base64', 'originBase64', 'dPath'];

type Piece = string | StoredPart | Blob;

const nextTurn = () => new Promise(resolve => setTimeout(resolve));

/** The text of the value, in pieces that are made in no time. */
function* piecesOf(value: Record<string, unknown>, useStored: boolean): Generator<Piece> {
  const large = LARGE_MEMBERS.filter(key => isLongText(value[key]));
  if (!large.length) {
    yield stringifyObject(value);
    return;
  }
  const rest = { ...value };
  for (const key of large) delete rest[key];
  yield '{';
  for (const key of large) {
    const isStored = useStored && key === 'base64';
    const stored = isStored ? CloudFileParser.takeStoredPicture(value, projectSource().projectId) : undefined;
    if (stored) yield stored;
    else {
      yield `"${key}":`;
      yield* jsonPiecesOf(value[key] as string);
    }
    yield ',';
  }
  yield stringifyObject(rest).slice(1);
}

/** Batch tables have files in them. */
function* piecesWithFiles(value: unknown): Generator<Piece> {
  if (value instanceof Blob) {
    yield value;
    return;
  }
  const isList = Array.isArray(value);
  if (!isList && !isPlainRecord(value)) {
    yield stringifyObject(value);
    return;
  }
  const members = Object.entries(value).filter(([, member]) => member !== undefined);
  yield isList ? '[' : '{';
  for (const [index, [key, member]] of members.entries()) {
    if (index) yield ',';
    if (!isList) yield `${JSON.stringify(key)}:`;
    yield* piecesWithFiles(member);
  }
  yield isList ? ']' : '}';
}

function* textOf(document: ProjectDocument, useStored: boolean): Generator<Piece> {
  const { canvasId, canvas, ...rest } = document;
  yield `{"canvasId":${JSON.stringify(canvasId ?? '')},"canvas":[`;
  for (const [index, { displays, ...record }] of canvas.entries()) {
    const { id, title, layerData, groupData, batchData, ...more } = record;
    yield `${index ? ',' : ''}${stringifyObject({ id, title, layerData, groupData }).slice(0, -1)},"displays":[`;
    for (const [i, display] of displays.entries()) {
      if (i) yield ',';
      yield* piecesOf(display, useStored);
    }
    yield ']';
    if (batchData !== undefined) {
      yield ',"batchData":';
      yield* piecesWithFiles(batchData);
    }
    yield membersAfter(more);
  }
  yield `]${membersAfter(rest)}`;
}

/** The end of an object's text whose first members are written already. */
function membersAfter(rest: object): string {
  const text = stringifyObject(rest).slice(1);
  return text === '}' ? text : `,${text}`;
}

/** Bytes between what the disk holds already. */
function* partsOf(pieces: Iterable<Piece>): Generator<Uint8Array<ArrayBuffer> | StoredPart | Blob> {
  let stored: StoredPart | Blob | undefined;
  const iterator = pieces[Symbol.iterator]();
  function* untilStored(): Generator<string> {
    for (let next = iterator.next(); !next.done; next = iterator.next()) {
      if (typeof next.value === 'string') yield next.value;
      else {
        stored = next.value;
        return;
      }
    }
  }
  do {
    stored = undefined;
    yield* toBytes(untilStored());
    if (stored) yield stored;
  } while (stored);
}

async function* partsOfFile(file: Blob, useStored: boolean): AsyncGenerator<Uint8Array<ArrayBuffer> | StoredPart> {
  const stored = useStored ? CloudFileParser.takeStoredFile(file, projectSource().projectId) : undefined;
  if (stored) yield stored;
  else yield* toBytes(jsonPiecesOf(await readContentText(file)));
}

/**
 * The document's text as UTF-8, in small parts. The page gets its turn in between: pictures of hundreds of megabytes
 * would hold it up otherwise. With `useStored`, pictures that the recovery folder has are taken from there.
 */
export async function* encodeDocument(
  document: ProjectDocument,
  useStored = false,
): AsyncGenerator<Uint8Array<ArrayBuffer> | StoredPart> {
  let began = performance.now();
  for (const part of partsOf(textOf(document, useStored))) {
    if (part instanceof Blob) yield* partsOfFile(part, useStored);
    else yield part;
    if (performance.now() - began < LONGEST_TURN) continue;
    await nextTurn();
    began = performance.now();
  }
}
