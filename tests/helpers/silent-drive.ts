import { execFileSync } from 'node:child_process';
import { closeSync, mkdtempSync, openSync, readSync, writeSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';

const ANSWER = 80;
/** The system sends no question that is longer. */
const QUESTION = 1 << 17;

/** A drive that is there and never answers, until it is pulled. Linux only, as root or below `unshare -Urm`. */
export const silentDrive = () => {
  const folder = mkdtempSync(join(tmpdir(), 'silent-'));
  const device = openSync('/dev/fuse', 'r+');
  const options = `fd=3,rootmode=40000,user_id=${process.getuid!()},group_id=${process.getgid!()}`;
  execFileSync('mount', ['-i', '-t', 'fuse', '-o', options, 'silent', folder], {
    stdio: ['ignore', 'inherit', 'inherit', device],
  });
  // Only the greeting is answered: with its number, version 7.31, and how much may be written at once.
  const greeting = Buffer.alloc(QUESTION);
  readSync(device, greeting);
  const answer = Buffer.alloc(ANSWER);
  answer.writeUInt32LE(ANSWER, 0);
  greeting.copy(answer, 8, 8, 16);
  answer.writeUInt32LE(7, 16);
  answer.writeUInt32LE(31, 20);
  answer.writeUInt32LE(1 << 16, 36);
  writeSync(device, answer);
  // What was read and not answered can't even be killed, as with a real drive.
  const script = `const { read } = require('node:fs');
    const next = () => read(${device}, Buffer.alloc(${QUESTION}), error => error || next());
    next();`;
  const reader = new Worker(script, { eval: true });
  reader.on('error', () => {});
  return {
    folder,
    pull() {
      for (const way of ['-f', '-l']) {
        try {
          execFileSync('umount', [way, folder], { stdio: 'ignore' });
        } catch {
          // Whoever still asks keeps it busy, but is answered now.
        }
      }
      closeSync(device);
      void reader.terminate();
    },
  };
};
