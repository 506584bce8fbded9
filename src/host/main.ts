/*
 * Starts the host step by step: begin, find a browser, start the log, build the application and
 * run it. Each step before the log can end the process, with code 0 if the application already
 * runs and 1 on a failure. Second starts that come in meanwhile wait in `early`.
 */
import { begin } from './begin';
import type { SecondStart } from './instance-lock';
import { startArguments } from './start-arguments';
import { describeStartFailure } from './start-failure';

let isRunning = false;
process.on('uncaughtException', error => {
  console.error('=> uncaughtException', error);
  // Until the application is built an error is fatal; later it is logged and the host goes on.
  if (!isRunning) process.exit(1);
});
// Whoever started us may close the terminal and leave us running.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
process.on('unhandledRejection', reason => console.error('=> unhandledRejection', reason));

const beginning = await begin().catch((error: unknown) => {
  console.error(describeStartFailure(error));
  process.exit(1);
});
if (!beginning) {
  console.log('Loomwork already runs; it has been asked to come to the front.');
  process.exit(0);
}
const early: SecondStart[] = [];
// `push` gives the new length, at least 1, so the listener answers true.
beginning.hearSecondStarts(message => early.push(message) > 0);

const { browser } = beginning;
if (!browser) {
  console.error('Loomwork needs an installed browser of the Chromium family; LOOMWORK_BROWSER may name one.');
  process.exit(1);
}
const { startLogging } = await import('./logging');
startLogging();
const { AppManager } = await import('./app-manager');
const app = new AppManager(browser);
console.log('=> start app', { gotTheLock: true, argv: startArguments, version: app.version });
isRunning = true;
beginning.hearSecondStarts(message => app.openByCommandLine(message));
// No `await` stands between this and the line above, so no message can slip in between.
early.forEach(message => app.openByCommandLine(message));
await app.run();
