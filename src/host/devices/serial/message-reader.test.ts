/*
 * Pushes awkwardly cut bytes through MessageReader and compares everything it reports in one list,
 * so the order across lines, frames and transfers is checked as well.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, it, vi } from 'vitest';
import { frameOf, transferFrameOf } from '../byte-frames';
import { MessageReader } from './message-reader';

const read = () => {
  const heard: unknown[] = [];
  const reader = new MessageReader({
    line: text => heard.push(text),
    frame: frame => heard.push([...frame]),
    transfer: frame => heard.push({ transfer: frame.length }),
  });
  return {
    heard,
    push: (...parts: (string | Buffer)[]) => reader.push(Buffer.concat(parts.map(part => Buffer.from(part)))),
  };
};

const frame = frameOf(Buffer.from('M2003 -48\n'));
const answer = transferFrameOf(Buffer.from([1, 1, 94, 2, 1, 0, 10]));

it('hears frames before the lines of the same piece, wherever they stand', () => {
  const { heard, push } = read();
  push('ok\n', frame, 'do', answer, 'ne\r\n');
  expect(heard).toEqual([[...frame], { transfer: answer.length }, 'ok', 'done\r']);
});

// The emoji's first byte is F0, which is also a frame's head; the next one, above 7F, shows that
// it is text.
it('puts together what comes byte by byte', () => {
  const { heard, push } = read();
  for (const byte of Buffer.concat([Buffer.from('Küche 👍\n'), frame, answer, Buffer.from('ok\n')])) {
    push(Buffer.from([byte]));
  }
  expect(heard).toEqual(['Küche 👍', [...frame], { transfer: answer.length }, 'ok']);
});

// The line feed inside the broken frame splits it into two lines, the second of which runs on into
// "ok".
it('gives a frame with a wrong sum as text', () => {
  const { heard, push } = read();
  const wrong = Buffer.from(frame);
  wrong[wrong.length - 2] ^= 1;
  push(wrong, 'ok\n', frame);
  expect(heard).toHaveLength(3);
  expect(heard.slice(0, 2)).toEqual([[...frame], expect.stringContaining('M2003 -48')]);
});

// 150 ms outlast the reader's patience of 50, so the fragment is dropped before the line comes.
it('finds the line behind an answer that was cut off', async () => {
  const { heard, push } = read();
  push(answer.subarray(0, 7));
  await pause(150);
  push('M2013 ok\n');
  expect(heard).toEqual(['M2013 ok']);
});

// No later byte rules the frame out, so both lines are held back until the reader gives up.
it('lets lines go on when a frame never ends', async () => {
  const { heard, push } = read();
  push(Buffer.from([0xf0, 1]), 'ok\nok\n');
  expect(heard).toEqual([]);
  await vi.waitFor(() => expect(heard).toEqual(['ok', 'ok']), 10_000);
});
