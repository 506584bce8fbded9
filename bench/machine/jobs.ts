/*
 * Measures how fast the serial device manager sends a large file and a job of 100,000 lines to a
 * simulated machine in a child process. That process gets a delay in milliseconds and answers with
 * the path of its port, which the manager and a bare loop then open in turn. The file goes first,
 * without delay; then the delay becomes 2 ms and the lines are timed between two runs of the bare
 * loop, which shows what the port itself allows.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { appendFileSync, createReadStream, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { SerialPort } from 'serialport';
import { encode } from '../../src/protocol/shell-codec';
import { MachineViews } from '../../src/host/devices/machine-views';
import { setDataFolder } from '../../src/host/files/data-paths';
import { HeardViews } from '../../src/host/devices/testing/heard-views';
import { SerialDeviceManager } from '../../src/host/devices/serial/serial-device-manager';

const LINES = 100_000;
/** In megabytes. */
const SIZE = Number(process.argv[3] ?? 100);
const folder = mkdtempSync(join(tmpdir(), 'loomwork-bench-'));
setDataFolder(folder);
const job = Array.from({ length: LINES }, (_, at) => `G1X${at % 400}Y${at % 300}S${at % 1000}\n`).join('');
writeFileSync(join(folder, 'job.txt'), job);

const program = fork(process.argv[2]!);
/**
 * The first argument is the bundle of the machine's process.
 */
const askProgram = async (delay: number) => {
  program.send(delay);
  // The answer is simply the next message, so calls must not overlap.
  return (await once(program, 'message'))[0] as string;
};
const secondsOf = async (run: () => Promise<unknown>) => {
  const start = performance.now();
  await run();
  return (performance.now() - start) / 1000;
};

/** Nothing but writing 30 lines and counting to 30. */
const bareLoop = async (path: string) => {
  const port = new SerialPort({ path, baudRate: 230_400, lock: false });
  await once(port, 'open');
  const lines = job.trimEnd().split('\n');
  // Sends the next 30 lines only after all answers to the last ones have come. The final batch
  // holds the 10 left over.
  for (let at = 0; at < lines.length; at += 30) {
    const batch = lines.slice(at, at + 30);
    port.write(`${batch.join('\n')}\n`);
    for (let open = batch.length; open > 0;) {
      const [answer] = (await once(port, 'data')) as [Buffer];
      // Counts line ends, not chunks, since the port may join or split answers: "ok\nok\n" splits
      // into three parts and counts two, while a piece without a line end counts none.
      open -= answer.toString().split('\n').length - 1;
    }
  }
  await new Promise<void>(done => port.close(() => done()));
};

/**
 * The peak covers the whole life of this process and never falls, so it has to be read right after
 * the upload and before the later steps.
 */
const peakMemory = () => Number(/VmHWM:\s+(\d+)/.exec(readFileSync('/proc/self/status', 'utf8'))?.[1]) / 1024;

// What the sender notes on its way would stand between the results.
const log = console.log;
console.log = () => {};
try {
  const path = await askProgram(0);
  const { context } = new HeardViews();
  // One project is open, which hears every line of the machine.
  const setToAllProjectViewWebContent = (message: object) => void encode(['message', 'messageFromMain', [message]]);
  const views = new MachineViews({ setToAllProjectViewWebContent, getProjectViewById: () => undefined });
  const manager = new SerialDeviceManager(views);
  const { uploadFile, close } = (await manager.open(path))!;

  const part = Buffer.alloc(1 << 20, 'G1X12.5Y3.25S400\n');
  // Appends one part of 1 MiB again and again, so that the making of the file doesn't raise the
  // peak memory.
  for (let at = 0; at < SIZE; at++) appendFileSync(join(folder, 'large.gcode'), part);
  const data = { gcode: 'large.gcode' };
  const sent = await secondsOf(() => uploadFile({ data, event: context }));
  const memory = peakMemory();
  const read = await secondsOf(async () => {
    for await (const _ of createReadStream(join(folder, 'large.gcode')));
  });
  log(`A file of ${SIZE} MB over a serial port without limits: ${(SIZE / sent).toFixed(0)} MB a second`);
  log(`  reading it takes ${read.toFixed(1)} s; the sender used ${memory.toFixed(0)} MB at most`);

  // From here on the machine waits 2 ms before its answers, and the path stays the same.
  await askProgram(2);
  // Before and after, since a busy computer changes its mind.
  await close();
  const before = await secondsOf(() => bareLoop(path));
  const { uploadFile: sendLines } = (await manager.open(path))!;
  const own = await secondsOf(() => sendLines({ type: 1, name: 'job.txt', event: context }));
  await manager.dispose();
  // The mean of the run before and the run after.
  const bare = (before + (await secondsOf(() => bareLoop(path)))) / 2;
  log(`Lines a second to a machine that answers after 2 ms: ${Math.round(LINES / own)} (at least 5000)`);
  log(`  a bare loop sends ${Math.round(LINES / bare)}`);
} finally {
  // Closing the channel makes the machine's process dispose of its cable and exit.
  program.disconnect();
  rmSync(folder, { recursive: true, force: true });
}
