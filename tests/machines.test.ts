/*
 * Speaks to the application's bridge from inside a project page, without pressing buttons: it
 * searches for one simulated machine over cable and network, then uploads a small job over the
 * cable, starts it and follows it to its end. The machine is reachable both ways and the job file
 * is written before the application starts. A listener in the page gathers messages from the main
 * process in heard, where hears looks for them later.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { DeviceService } from '../src/bridge/device-types';
import { COMMAND } from '@/protocol/machine-commands';
import { NetworkSide, SerialSide, SimulatedMachine } from '../simulator/machine';
import { App, waitFor } from './app';
import { network } from './helpers/own-network';

interface PageGlobals {
  HxApi: { deviceService: DeviceService };
  $rpcClient: {
    invoke(type: string, payload?: unknown): Promise<unknown>;
    on(channel: string, listener: (event: unknown, data: unknown) => void): void;
  };
  heard: any[];
}

/**
 * Moves to (10, 10) with the beam at S0, then draws to (60, 10) and on to (60, 60). The head's
 * record must therefore span 10 to 60 in both directions.
 */
const job = 'G90\nG0X10Y10S0\nG1X60F6000S500\nG1Y60\nG0S0\n';

const machine = new SimulatedMachine({ speed: 50, name: 'Küche' });
const overNetwork = new NetworkSide(machine, `${network}.2`);
const overSerial = new SerialSide(machine);
const folder = mkdtempSync(join(tmpdir(), 'loomwork-machines-'));
let app: App;
let project: Frame;

beforeAll(async () => {
  await overNetwork.listen();
  await overSerial.plug();
  process.env.LOOMWORK_DISCOVERY_ADDRESS = `${network}.1`;
  process.env.LOOMWORK_SERIAL_PORTS = overSerial.folder;
  mkdirSync(join(folder, 'kvx/tasks'), { recursive: true });
  // The upload below names this file as tasks/job.gcode, relative to the kvx folder.
  writeFileSync(join(folder, 'kvx/tasks/job.gcode'), job);
  app = await App.start({ dataFolder: folder });
  project = await app.openProject();
  // What the host tells before waits, progress too.
  await project.waitForFunction(() => document.readyState !== 'loading', { timeout: 60_000 });
  await project.evaluate(() => {
    const page = window as unknown as PageGlobals;
    page.heard = [];
    page.$rpcClient.on('messageFromMain', (_, message) => page.heard.push(message));
  });
});
afterAll(async () => {
  await app?.close();
  await Promise.all([overNetwork.close(), overSerial.dispose()]);
  machine.dispose();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Collects devices in the order in which they are announced, and notes how many milliseconds the
 * first one took. The listener stays after the search, and the event key is the same for each
 * search of a type, so a later call can also hear late answers to an earlier one.
 */
const discover = (type: string) =>
  project.evaluate(async type => {
    const { $rpcClient } = window as unknown as PageGlobals;
    const start = performance.now();
    const found: any[] = [];
    let first = 0;
    $rpcClient.on(`found ${type}`, (_, device) => {
      first ||= performance.now() - start;
      found.push(device);
    });
    const all = await $rpcClient.invoke('discover', { type, eventKey: `found ${type}` });
    return { first, found, all: all as any[] };
  }, type);

/**
 * Searches the data as JSON text, so the part may stand at any depth. Messages that came before
 * the call count too.
 */
const hears = (eventName: string, text: string) =>
  waitFor(
    () =>
      project.evaluate(
        (name, part) =>
          (window as unknown as PageGlobals).heard.some(
            one => one.eventName === name && JSON.stringify(one.data).includes(part),
          ),
        eventName,
        text,
      ),
    `${eventName} with ${text}`,
  );

it('finds the machine on its cable and in the network at once', async () => {
  // While the page itself looks at what is plugged in, the port answers nobody else.
  const usb = await waitFor(async () => {
    const answer = await discover('usb');
    return answer.found.length > 0 ? answer : undefined;
  }, 'the machine on its cable');
  // Searches that were slower answer, too.
  expect(usb.found.slice(-1)).toMatchObject([{ id: overSerial.path, extId: 'Marlo', name: 'Küche', type: 'serial' }]);
  const net = await discover('localNet');
  expect(net.found).toMatchObject([{ ip: overNetwork.address, extId: 'Marlo', name: 'Küche' }]);
});

it('connects over the cable, sends a job and follows it to the end', async () => {
  // The page can't see this module's imports, so the commands are passed in. Inside, job is the
  // command that asks for the job; outside, it is the G-code text whose length is compared below.
  const answers = await project.evaluate(
    async (port, { facts, start, job }) => {
      const { deviceService } = (window as unknown as PageGlobals).HxApi;
      const info = await deviceService.getConnectInfo(port);
      const api = { name: 'facts', cmd: facts, type: 'get' as const };
      // Each entry's name becomes a method of connection.apis, which is how facts, job and start
      // can be called below.
      const connection = (await deviceService.getById(port, [
        api,
        { ...api, name: 'start', cmd: start },
        { ...api, name: 'job', cmd: job },
      ])) as any;
      const steps: number[] = [];
      const data = { gcode: 'tasks/job.gcode', name: 'job.gcode' };
      await connection.uploadFile({ data, onProgress: (step: number) => steps.push(step) });
      const { apis } = connection;
      // The calls run in the order written: the machine is asked for its job after the upload and
      // before the start.
      return { info, steps, facts: await apis.facts(), job: await apis.job(), start: await apis.start('"job"') };
    },
    overSerial.path,
    COMMAND,
  );
  expect(answers.info).toMatchObject({ extId: 'Marlo', type: 'SERIAL', version: 'V40.51.006', name: 'Küche' });
  expect(JSON.parse(answers.facts)).toMatchObject({ snCode: 'MARLO0001', power: 10 });
  expect(JSON.parse(answers.job)).toMatchObject({ name: 'job.gcode', size: job.length });
  expect(answers).toMatchObject({ steps: [1], start: 'ok' });
  // The record is complete only once the job has finished, so the bounds are read after this
  // message.
  await hears('DeviceMessage', 'FINISH_PROCESS');
  expect(machine.head.record.bounds()).toEqual({ left: 10, top: 10, right: 60, bottom: 60 });
});
