import { createReadStream, createWriteStream } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { renameWhenFree } from './rename-when-free';

const LINE_FEED = 10;

/** Whole lines as they are read, a chunk at a time; each chunk ends with a line feed. */
const wholeLines = async function* (path: string) {
  let rest = Buffer.alloc(0);
  for await (const chunk of createReadStream(path, { highWaterMark: 1 << 20 }) as AsyncIterable<Buffer>) {
    const end = chunk.lastIndexOf(LINE_FEED) + 1;
    if (end === 0) {
      rest = Buffer.concat([rest, chunk]);
      continue;
    }
    yield Buffer.concat([rest, chunk.subarray(0, end)]);
    rest = Buffer.from(chunk.subarray(end));
  }
  if (rest.length > 0) yield Buffer.concat([rest, Buffer.from('\n')]);
};

export const countLinesInFile = async (path: string): Promise<number> => {
  let count = 0;
  for await (const chunk of createReadStream(path, { highWaterMark: 1 << 20 }) as AsyncIterable<Buffer>)
    for (let at = chunk.indexOf(LINE_FEED); at !== -1; at = chunk.indexOf(LINE_FEED, at + 1)) count++;
  return count;
};

/** Joins G-code files; a tool change stays only in the last one. */
export const combineFiles = async (files: string[], output: string): Promise<void> => {
  const part = `${output}.part`;
  await mkdir(dirname(output), { recursive: true });
  const joined = async function* () {
    for (const [index, file] of files.entries()) {
      const isLast = index === files.length - 1;
      for await (const lines of wholeLines(file)) {
        const hasToolChange = !isLast && lines.includes('M6');
        yield hasToolChange ? Buffer.from(lines.toString('latin1').replaceAll(/M6(?!\d)/g, ''), 'latin1') : lines;
      }
    }
  };
  try {
    await pipeline(joined, createWriteStream(part));
    await renameWhenFree(part, output);
  } catch (error) {
    console.error('combine error: ', error);
    await rm(part, { force: true });
    throw error;
  }
};

/** Puts a head before a file's content and a tail behind it. */
export const wrapFile = async (head: string, path: string, tail: string): Promise<void> => {
  const temporary = `${path}.tmp`;
  const whole = async function* () {
    yield Buffer.from(head);
    yield* createReadStream(path, { highWaterMark: 1 << 20 }) as AsyncIterable<Buffer>;
    yield Buffer.from(tail);
  };
  try {
    await pipeline(whole, createWriteStream(temporary));
    await renameWhenFree(temporary, path);
  } catch (error) {
    await rm(temporary, { force: true });
    throw error;
  }
};
