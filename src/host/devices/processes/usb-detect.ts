/** The process that notices when a device is plugged in or pulled out. */
import { watch } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { portFolder } from '../serial/port-list';
import { ChildProcess } from './child-process';

type Report = (change: 'add' | 'remove') => void;

const watchFolder = async (folder: string, report: Report): Promise<void> => {
  let count = (await readdir(folder)).length;
  watch(folder, async () => {
    const now = (await readdir(folder).catch(() => [])).length;
    if (now !== count) report(now > count ? 'add' : 'remove');
    count = now;
  });
};

const watchUsb = async (report: Report): Promise<void> => {
  const { usb } = await import('usb');
  usb.on('attach', () => report('add'));
  usb.on('detach', () => report('remove'));
};

let watching: Promise<void> | undefined;

const child = new ChildProcess({
  setupUsbDetect: () => {
    const report: Report = data => child.send({ type: 'usbChange', data });
    const folder = portFolder();
    watching ??= folder ? watchFolder(folder, report) : watchUsb(report);
    return watching;
  },
  close: () => process.exit(),
});
