import { setTimeout as pause } from 'node:timers/promises';
import type { DeviceModel } from '@/protocol/device-models';
import { TaskQueue } from '../task-queue';
import { MulticastDiscoverer, onlyNew, readAnswer } from './multicast-discoverer';
import { type DeviceInfo, fetchDeviceInfo, MACHINE_PORT } from './fetch-device-info';
import { listInterfaces } from './interfaces';
import { answersOnPort, buildSweepList } from './ports';

const UDP_COUNT = 3;
const UDP_DELAY = 3000;
const TCP_TIMEOUT = 1500;
const queueCount = 32;

interface Finding extends Partial<DeviceInfo> {
  ip: string;
  /** Milliseconds from the greeting to the answer, or for the questions. */
  time: number;
}

/** Greets all machines of the network and looks at every address; each machine is told once, as soon as it is known. */
export const discoverLocalNet = async (
  models: readonly DeviceModel[],
  onFound: (found: Finding) => void,
): Promise<Finding[]> => {
  const address = (await listInterfaces()).find(one => one.default && one.ip4)?.ip4;
  if (!address) throw new Error('Local ip not found.');
  const results = new Map<string, Finding>();
  const asked = new Set<string>();
  const questions = new TaskQueue(queueCount);
  let greeted = 0;

  const add = (found: Finding) => {
    if (results.has(found.ip)) return;
    results.set(found.ip, found);
    onFound(found);
  };
  const ask = (ip: string) => {
    if (results.has(ip) || asked.has(ip)) return;
    asked.add(ip);
    questions.push(async () => {
      const start = performance.now();
      const info = await fetchDeviceInfo(ip, { models, timeout: 3000 });
      if (info) add({ ...info, time: Math.round(performance.now() - start) });
    });
  };
  const hear = onlyNew(answer => {
    if (answer.version === undefined) return ask(answer.ip);
    add({ ...answer, time: Math.round(performance.now() - greeted) });
  });

  const greeter = await MulticastDiscoverer.open(address, (text, sender) => hear(readAnswer(text, sender))).catch(
    error => console.error('=> udp error', error),
  );
  const greetAll = async () => {
    for (let count = 0; greeter && count < UDP_COUNT; count++) {
      if (count > 0) await pause(UDP_DELAY);
      greeted = performance.now();
      greeter.sayHi();
    }
  };
  const sweep = async () => {
    const checks = new TaskQueue(queueCount);
    const check = async (ip: string) => void ((await answersOnPort(ip, MACHINE_PORT, TCP_TIMEOUT)) && ask(ip));
    checks.push(
      ...buildSweepList([address])
        .reverse()
        .map(ip => () => check(ip)),
    );
    await checks.whenDrained();
  };
  await Promise.all([greetAll(), sweep()]);
  await questions.whenDrained();
  greeter?.close();
  return [...results.values()];
};
