import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { SerialSide, SimulatedMachine } from '../../../../simulator/machine';
import { setDataFolder } from '../../files/data-paths';
import { paths } from '../../paths';
import { HeardViews } from '../testing/heard-views';
import { EspFlasher, partitionTable } from './esp-flasher';
import { SerialDeviceManager } from './serial-device-manager';

vi.mock('node:fs/promises', async original => {
  const real = await original<typeof import('node:fs/promises')>();
  return { ...real, writeFile: vi.fn(real.writeFile) };
});

const folder = mkdtempSync(join(tmpdir(), 'loomwork-firmware-'));
setDataFolder(folder);
beforeAll(() => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
});
afterAll(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true, force: true });
});

const firmware = (version: string, size = 3000) => {
  const bytes = Buffer.from(Array.from({ length: size }, (_, at) => (at * 7) % 256));
  bytes.write(`QARRO\0\0\0\0${version}\0`, 2048, 'latin1');
  const path = join(folder, `${version}.bin`);
  writeFileSync(path, bytes);
  return path;
};

describe('through the boot loader', () => {
  let machine: SimulatedMachine;
  let cable: SerialSide;
  let heard: HeardViews;
  let manager: SerialDeviceManager;
  let hasJob = false;
  beforeEach(async () => {
    machine = new SimulatedMachine();
    cable = await new SerialSide(machine).plug();
    heard = new HeardViews();
    manager = new SerialDeviceManager(heard.views, undefined, () => hasJob);
  });
  afterEach(async () => {
    await manager.dispose();
    await cable.dispose();
    machine.dispose();
  });

  const update = (request: object) =>
    manager.updateFirmware({ connectIdentity: cable.path, tabId: 'p-1', useF0f7: true, ...request });
  const versionMatch = '40\\.51\\.\\d+';
  const percents = () => heard.sent.map(({ data }) => data.percent);

  it('writes one board after the other, each in pieces of its own size', async () => {
    const [first, second] = [firmware('40.51.007'), firmware('40.51.008', 6000)];
    const board = [
      { type: 5, fpath: first, size: 3000, versionMatch, maxChunkLength: 1024 },
      { type: 6, fpath: '', size: 99, versionMatch },
      { type: 7, fpath: second, size: 6000, versionMatch, subType: 1 },
    ];
    const running = update({ id: 40, board, totalSize: 9000, newUpgradeMode: true });
    await expect(manager.open(cable.path)).rejects.toThrow('port is using');
    await running;
    expect(machine.facts.version).toBe('V40.51.008');
    expect(machine.firmwareUpdates).toBe(2);
    const steps = ['M222', 'M222 S6', 'M222 S8'];
    expect(cable.boot.steps).toEqual([...steps, ...steps]);
    expect(percents().slice(0, 3)).toEqual([1024 / 9000, 2048 / 9000, 3000 / 9000]);
    expect(percents()[3]).toBeCloseTo(3064 / 9000);
    expect(percents().at(-1)).toBe(1);
  });

  it('leaves a machine alone that has a job', async () => {
    await manager.open(cable.path);
    hasJob = true;
    await expect(update({ type: 5, firmwarePath: firmware('40.51.009') })).rejects.toThrow('at work');
    expect([cable.isOpen, cable.boot.steps]).toEqual([true, []]);
    // Its user disconnects it, and it goes on: nobody hears of its job any more.
    await manager.closeById(cable.path);
    hasJob = false;
    await expect(update({ type: 5, firmwarePath: firmware('40.51.009') })).rejects.toThrow('at work');
    expect([cable.isOpen, cable.boot.steps]).toEqual([false, []]);
  });

  it('sends nothing but firmware for the board', async () => {
    const firmwarePath = firmware('40.70.001');
    await expect(update({ type: 5, firmwarePath, versionMatch })).rejects.toThrow('updateFirmware error');
    expect([cable.boot.steps, machine.firmwareUpdates]).toEqual([[], 0]);
    expect(await manager.getInfoByPort(cable.path)).toMatchObject({ extId: 'Marlo' });
  });
});

describe('with the ESP32 tool', () => {
  const tool = join(folder, 'tool');
  const play = (script: string) => {
    writeFileSync(tool, `#!/bin/sh\necho "$@" > ${folder}/args\n${script}\n`);
    chmodSync(tool, 0o755);
  };
  const flash = async (request: object = {}) => {
    const steps: number[] = [];
    const onProgress = ({ loaded }: { loaded: number }) => steps.push(loaded);
    await EspFlasher({ port: 'COM3', firmwarePath: 'new.bin', full: true, onProgress, ...request }, tool);
    return steps;
  };

  it('counts the small images before the firmware, and goes on over warnings', async () => {
    const line = (percent: number) => `printf 'Writing at 0x1000... (${percent} %%)\\r'; sleep 0.05`;
    play([100, 100, 100, 57, 100].map(line).join('\n') + '\necho "A warning" >&2');
    expect(await flash()).toEqual([3, 3, 3, 57, 100]);
    expect(readFileSync(join(folder, 'args'), 'utf8').trim()).toBe('--baud 115200 --port COM3 write_flash 0x0 new.bin');
  });

  it('fails with what the tool says at its end', async () => {
    play('echo "A fatal error occurred: no board"; exit 2');
    await expect(flash()).rejects.toThrow('code 2: A fatal error occurred: no board');
  });

  it('says which image is missing', async () => {
    await expect(flash({ full: false })).rejects.toThrow('"esptool/bootloader.bin" is missing');
    expect(existsSync(join(folder, 'bootloader.bin'))).toBe(false);
  });

  it('gives the board no image of which only a part was written', async () => {
    const { buildResources } = paths;
    paths.buildResources = join(folder, 'resources');
    mkdirSync(join(paths.buildResources, 'esptool'), { recursive: true });
    const images = { 'bootloader.bin': Buffer.from('loader'), 'boot.bin': Buffer.from('boot') };
    for (const [name, image] of Object.entries(images))
      writeFileSync(join(paths.buildResources, 'esptool', name), image);
    play('exit 0');
    vi.mocked(writeFile).mockImplementationOnce(async (path, content) => {
      writeFileSync(path as string, (content as Uint8Array).subarray(0, 3));
      throw new Error('The disk is full.');
    });
    await expect(flash({ full: false })).rejects.toThrow('disk is full');
    await flash({ full: false });
    for (const [name, image] of Object.entries({ ...images, 'partitions.bin': partitionTable() }))
      expect(readFileSync(join(folder, name)).equals(image), name).toBe(true);
    paths.buildResources = buildResources;
  });

  it('divides the flash memory', () => {
    const table = partitionTable();
    expect(table).toHaveLength(3072);
    expect(table.subarray(64, 76).toString('hex')).toBe('aa5000100000010000001400');
    expect(table.toString('latin1', 76, 80)).toBe('app0');
    expect(table.subarray(160, 162).toString('hex')).toBe('ebeb');
    expect(table.at(-1)).toBe(0xff);
  });
});
