import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { dataPath } from '../../files/data-paths';
import { replaceFile } from '../../files/replace-file';
import { paths } from '../../paths';
import { withoutWindow } from '../../system-programs';

export interface FlashRequest {
  port?: string;
  firmwarePath: string;
  baud?: number;
  /** The firmware is an image of the whole flash memory. */
  full?: boolean;
  onProgress?: (progress: { loaded: number; total: 100 }) => void;
}

const TOOLS: Partial<Record<NodeJS.Platform, string>> = {
  darwin: 'esptool/mac/esptool',
  win32: 'esptool/win/esptool.exe',
};

const findTool = (): string => {
  const { platform } = process;
  const tool = TOOLS[platform];
  if (!tool) throw new Error(`"${platform}" not support update firmware.`);
  const path = join(paths.buildResources, tool);
  if (!existsSync(path)) throw new Error(`The program "${tool}" is missing.`);
  return path;
};

type Partition = [label: string, type: number, subType: number, offset: number, size: number];

const PARTITIONS: Partition[] = [
  ['nvs', 1, 0x02, 0x9000, 0x5000],
  ['otadata', 1, 0x00, 0xe000, 0x2000],
  ['app0', 0, 0x10, 0x10000, 0x140000],
  ['app1', 0, 0x11, 0x150000, 0x140000],
  ['spiffs', 1, 0x82, 0x290000, 0x170000],
];

/** The table that tells the board how its flash memory is divided. */
export const partitionTable = (): Buffer => {
  const table = Buffer.alloc(3072, 0xff);
  const end = PARTITIONS.length * 32;
  table.fill(0, 0, end);
  for (const [index, [label, type, subType, offset, size]] of PARTITIONS.entries()) {
    const entry = table.subarray(index * 32);
    entry.set([0xaa, 0x50, type, subType]);
    entry.writeUInt32LE(offset, 4);
    entry.writeUInt32LE(size, 8);
    entry.write(label, 12, 16, 'latin1');
  }
  table.set([0xeb, 0xeb], end);
  table.set(createHash('md5').update(table.subarray(0, end)).digest(), end + 16);
  return table;
};

/** An image of the user's own stays. Half of one of ours would stay with it, so each appears only when it is whole. */
const ensureImage = async (name: string, read: () => Uint8Array | Promise<Uint8Array>): Promise<string> => {
  const path = dataPath(name);
  if (!existsSync(path)) await replaceFile(path, await read());
  return path;
};

const bootImage = (name: string) =>
  ensureImage(name, () => {
    const source = join(paths.buildResources, 'esptool', name);
    if (!existsSync(source)) throw new Error(`The image "esptool/${name}" is missing.`);
    return readFile(source);
  });

const baseImages = async (): Promise<string[]> => [
  '0x1000',
  await bootImage('bootloader.bin'),
  '0x8000',
  await ensureImage('partitions.bin', partitionTable),
  '0xe000',
  await bootImage('boot.bin'),
];

/** Writes firmware to an ESP32 board. Gives the tool's exit code, which is 0. */
export const EspFlasher = async (request: FlashRequest, tool = findTool()): Promise<0> => {
  const { port, firmwarePath, baud, full = false, onProgress } = request;
  if (!port) throw new Error('port is undefine.');
  const connection = ['--baud', String(baud || 115_200), '--port', port];
  const args = full
    ? [...connection, 'write_flash', '0x0', firmwarePath]
    : [...connection, '--connect-attempts', '15', 'write_flash', ...(await baseImages()), '0x10000', firmwarePath];

  return new Promise((resolve, reject) => {
    const child = spawn(tool, args, { ...withoutWindow, stdio: ['ignore', 'pipe', 'pipe'] });
    // The three small images before the firmware count one percent each.
    let percent = 0;
    let output = '';
    const read = (chunk: Buffer) => {
      const text = chunk.toString();
      output = (output + text).slice(-2000);
      for (const [, digits] of text.matchAll(/\.\.\. \((\d+) %/g)) {
        percent = digits === '100' && percent < 3 ? percent + 1 : Number(digits);
        onProgress?.({ loaded: Math.max(3, percent), total: 100 });
      }
    };
    child.stdout.on('data', read);
    child.stderr.on('data', read);
    child.on('error', error => {
      console.error('[esptool serial update firmware error]', error);
      reject(error);
    });
    // The tool also warns where it goes on, so only its end tells.
    child.on('close', code => {
      if (code === 0) resolve(0);
      else reject(new Error(`The tool ended with code ${code}: ${output.trim()}`));
    });
  });
};
