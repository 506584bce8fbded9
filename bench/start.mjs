// Time from the start command to a tab bar that has reached the host, beside a bare browser window with an empty page.
import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from '../scripts/build.mjs';
import { dist, root } from '../scripts/folders.mjs';
import { median } from './helpers/median.mjs';

const ROUNDS = 5;

/** Runs a program until its output holds a text, and gives the milliseconds. The data folder is used again, as at a user's second start. */
const timeUntil = (command, args, text) =>
  new Promise((resolve, reject) => {
    const began = performance.now();
    const child = spawn(command, args, { stdio: ['ignore', 'pipe', 'pipe'], cwd: root, detached: true });
    let seen = '';
    let time;
    const look = chunk => {
      seen += chunk;
      if (time !== undefined || !seen.includes(text)) return;
      time = performance.now() - began;
      // The whole group: npm keeps the signal for itself.
      process.kill(-child.pid, 'SIGTERM');
    };
    child.stdout?.on('data', look);
    child.stderr.on('data', look);
    // Only when the last process of the program has gone is the next round free.
    child.on('close', () => (time === undefined ? reject(new Error(`"${text}" never came:\n${seen}`)) : resolve(time)));
  });

await build();
const { findBrowser } = await import(join(dist, 'host/find-browser.js'));
const folder = mkdtempSync(join(tmpdir(), 'loomwork-bench-'));
const bareArgs = [
  '--headless=new',
  '--remote-debugging-port=0',
  '--no-first-run',
  '--disable-background-networking',
  `--user-data-dir=${folder}/bare`,
  '--enable-logging=stderr',
  ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  `data:text/html,<script>console.error('empty page is there')</script>`,
];
const bare = () => timeUntil(findBrowser(), bareArgs, 'empty page is there');
const switches = ['--headless', '--verbose', `--user-data-dir=${folder}/data`];
const loomwork = () => timeUntil('npm', ['start', '--', ...switches], 'Tab bar answers');
const withoutNpm = () => timeUntil(process.execPath, ['scripts/start.mjs', ...switches], 'Tab bar answers');

try {
  // The first start of each fills its profile.
  await bare();
  await loomwork();
  const times = { bare: [], loomwork: [], withoutNpm: [] };
  for (let round = 0; round < ROUNDS; round++) {
    times.bare.push(await bare());
    times.loomwork.push(await loomwork());
    times.withoutNpm.push(await withoutNpm());
  }
  const [reference, value, own] = [median(times.bare), median(times.loomwork), median(times.withoutNpm)];
  console.log(
    `Start until the tab bar answers: ${Math.round(value)} ms; a bare browser window: ${Math.round(reference)} ms; ratio ${(value / reference).toFixed(2)} (at most 2)`,
  );
  console.log(
    `  without npm, which only passes the start on: ${Math.round(own)} ms; ratio ${(own / reference).toFixed(2)}`,
  );
} finally {
  rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 });
}
