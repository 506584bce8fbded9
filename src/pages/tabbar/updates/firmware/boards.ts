import type { TextKey } from '@/texts/text-keys';
import airAssist from './pictures/air-assist.svg';
import enclosed from './pictures/enclosed.svg';
import open from './pictures/open.svg';
import safetySet from './pictures/safety-set.svg';
import welder from './pictures/welder.svg';

/** One board that can be written, and how its boot loader wants it. */
export interface Board {
  label: TextKey;
  /** The content id of its firmware. */
  value: string;
  type?: number;
  subType?: number;
  /** A regular expression for the version in the file. */
  versionMatch?: string;
  /** Where the file names its board, and how much of it there is. */
  verifyLength?: [offset: number, length: number];
  isMainBoard?: boolean;
  /** Its file is known by its first two bytes. */
  isScreenBoard?: boolean;
  newUpgradeMode?: boolean;
  ignoreDeviceCmd?: boolean;
  /** For boards that are written as a whole by the ESP32 tool. */
  baud?: number;
  imgSrc?: string;
}

export type FirmwareSource = 'local' | 'remote' | 'usb';

/** A machine, or the accessories, with the sources of its firmware in the order in which they are offered. */
export interface Target {
  name: string;
  /** A name stands as it is; the accessories have a text. */
  label: string;
  labelKey?: TextKey;
  picture: string;
  sources: FirmwareSource[];
  boards: Board[];
  /** The ESP32 tool writes it, at a rate that the user chooses. */
  usesBaud?: boolean;
}

const BLOCK: [number, number] = [2048, 128];
/** Names its maker's number, its build, and its board in hexadecimal. */
const version = (product: string, board: string) => String.raw`${product}\.(\d+)\.${board}`;

const tarsk = (name: string, label: string, value: string, picture: string): Target => ({
  name,
  label,
  picture,
  sources: ['remote', 'local'],
  usesBaud: true,
  boards: [{ label: 'v2_4.machine', value }],
});

const welderBoards = (model: string, product: string, head: string): Record<string, Board> => ({
  machine: {
    label: 'v2_4.machine',
    value: `kvx-${model}-0x24`,
    type: 36,
    subType: 36,
    versionMatch: version(product, '2425'),
    verifyLength: BLOCK,
    isMainBoard: true,
  },
  screen: {
    label: 'v2_4.screen',
    value: `kvx-${model}-0x25`,
    type: 37,
    subType: 64,
    verifyLength: [0, 2],
    isScreenBoard: true,
    newUpgradeMode: true,
  },
  laser: {
    label: 'v2_4.laser_control_board',
    value: `kvx-${model}-0x26`,
    type: 38,
    subType: 38,
    versionMatch: version(product, '2622'),
    verifyLength: BLOCK,
    newUpgradeMode: true,
  },
  head: {
    label: 'v2_4.welding_head',
    value: `kvx-${model}-0x27`,
    type: 39,
    subType: 39,
    versionMatch: version(head, '2722'),
    verifyLength: BLOCK,
    newUpgradeMode: true,
  },
});
const km620 = welderBoards('km620', '40.70', '40.70');
// Both welders have the same head.
const km630 = welderBoards('km630', '40.71', '40.70');

const haldeBoard = (label: TextKey, board: string, type: number, ending: string, offset = BLOCK[0]): Board => ({
  label,
  value: `kvx-skarn-0x${board}`,
  type,
  subType: type - 24,
  versionMatch: version('40.32', ending),
  verifyLength: [offset, BLOCK[1]],
});

export const TARGETS: Target[] = [
  tarsk('tarsk', 'Tarsk', 'kvx-tarsk-firmware', open),
  tarsk('tarsk-velt', 'Tarsk Velt', 'kvx-tarskvelt-firmware', enclosed),
  tarsk('tarsk-velt2.0', 'Tarsk Velt2.0', 'kvx-tarskvelt-firmware-2.0', enclosed),
  {
    name: 'Halde',
    label: 'Halde',
    picture: enclosed,
    sources: ['local', 'remote'],
    boards: [
      haldeBoard('device.halde.main_board', '20', 32, '2025'),
      haldeBoard('device.halde.drive_board', '21', 33, '2122'),
      haldeBoard('device.halde.wifi_module', '22', 34, '2224', 288),
    ],
  },
  {
    name: 'accessory',
    label: '',
    labelKey: 'device.firmware.accessory_updater',
    picture: airAssist,
    sources: ['local', 'remote'],
    boards: [
      {
        label: 'device.setting.airAssist_v2',
        value: 'kvx-airpump2.0-firmware',
        type: 64,
        subType: 93,
        versionMatch: version('40.210', '4028'),
        verifyLength: BLOCK,
        ignoreDeviceCmd: true,
        imgSrc: airAssist,
      },
      {
        label: 'v2_4.safety_set',
        value: 'kvx-extinguisherBoxEnforce-firmware',
        baud: 115_200,
        imgSrc: safetySet,
      },
    ],
  },
  {
    name: 'KM620',
    label: 'Ferrox Laser Welder(1200W)',
    picture: welder,
    sources: ['local', 'remote'],
    boards: [
      km620.machine,
      km620.screen,
      {
        label: 'v2_4.wire_feeder',
        value: 'kvx-km620-0x50',
        type: 80,
        subType: 98,
        versionMatch: version('40.211', '5022'),
        verifyLength: BLOCK,
        newUpgradeMode: true,
      },
      km620.laser,
      km620.head,
    ],
  },
  {
    name: 'KM630',
    label: 'Ferrox Laser Welder(800W)',
    picture: welder,
    sources: ['local', 'remote', 'usb'],
    boards: Object.values(km630),
  },
];

export const BAUD_RATES = [115_200, 230_400, 512_000];
