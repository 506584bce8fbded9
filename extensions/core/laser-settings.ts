import type { ProcessingTypeDescriptor } from '@/project/device-extension';
import type { LaserValues } from '@/protocol/element-parameters';
import type { HoldingPoints } from '@/protocol/job-manifest';
import { PROCESSING_TYPE } from '@/protocol/processing';
import type { ElementField, Field } from './model';

const { VECTOR_CUTTING, VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, BITMAP_ENGRAVING, RELIEF } = PROCESSING_TYPE;

/** What a laser can do with an element; a model says in which modes. */
const laserTypes = {
  [VECTOR_ENGRAVING]: {
    label: 'device.processing_type.line_engrave',
    isFill: false,
    color: '#00befe',
    imageType: 'VECTOR',
    keyParameter: ['power', 'speed', 'repeat'],
  },
  [FILL_VECTOR_ENGRAVING]: {
    label: 'device.processing_type.fill_engrave',
    isFill: true,
    color: '#1a1a1e',
    imageType: 'VECTOR',
    fillColor: '#1a1a1e',
    keyParameter: ['power', 'speed', 'repeat'],
  },
  [VECTOR_CUTTING]: {
    label: 'device.processing_type.line_cut',
    isFill: false,
    color: '#fe0002',
    imageType: 'VECTOR',
    keyParameter: ['power', 'speed', 'repeat'],
  },
  [BITMAP_ENGRAVING]: {
    label: 'device.processing_type.engrave',
    isFill: true,
    color: '#1a1a1e',
    imageType: 'BITMAP',
    keyParameter: ['power', 'speed', 'repeat'],
  },
  [RELIEF]: {
    label: 'device.processing_type.relief',
    isFill: true,
    color: '#1a1a1e',
    imageType: 'BITMAP',
    keyParameter: ['power', 'speed', 'repeat'],
  },
} satisfies Record<string, Omit<ProcessingTypeDescriptor, 'value' | 'modes'>>;

export const laserType = <Type extends keyof typeof laserTypes>(
  value: Type,
  modes: string[],
): ProcessingTypeDescriptor & { value: Type } => ({
  ...laserTypes[value],
  value,
  modes,
});

const holdingPoints: HoldingPoints = {
  enableBreakPoint: false,
  breakPointMode: 'count',
  breakPointCount: 4,
  breakPointDistance: 50,
  breakPointSize: 0.5,
  breakPointPower: 0,
};
const picture: LaserValues = {
  density: 100,
  bitmapMode: 'grayscale',
  powerMinMaxRange: [1, 60],
  bitmapScanMode: 'toAndFro',
};

/** Lines a centimetre, millimetres a second, percent. */
export const laserValues: Record<keyof typeof laserTypes, LaserValues> = {
  [VECTOR_ENGRAVING]: { power: 20, speed: 80, repeat: 1 },
  [FILL_VECTOR_ENGRAVING]: { power: 60, speed: 160, repeat: 1, density: 100, bitmapScanMode: 'toAndFro' },
  [VECTOR_CUTTING]: {
    power: 100,
    speed: 8,
    repeat: 1,
    enableKerf: false,
    kerfDistance: 0.1,
    common_edge: true,
    ...holdingPoints,
  },
  [BITMAP_ENGRAVING]: { power: 60, speed: 160, repeat: 1, ...picture },
  [RELIEF]: { power: 80, speed: 160, repeat: 8, density: 200, powerMinMaxRange: [1, 80] },
};

const head: ElementField[] = ['processIgnore', 'processingType', 'materialType'];
const cuttingOut: ElementField[] = [
  'enableKerf',
  'kerfDistance',
  'common_edge',
  'enableBreakPoint',
  'breakPointMode',
  'breakPointCount',
  'breakPointDistance',
  'breakPointSize',
  'breakPointPower',
];
export const laserFields: Record<keyof typeof laserTypes, ElementField[]> = {
  [VECTOR_ENGRAVING]: [...head, 'power', 'speed', 'repeat'],
  [FILL_VECTOR_ENGRAVING]: [...head, 'power', 'speed', 'repeat', 'density', 'bitmapScanMode'],
  [VECTOR_CUTTING]: [...head, 'power', 'speed', 'repeat', ...cuttingOut],
  [BITMAP_ENGRAVING]: [...head, 'power', 'powerRange', 'speed', 'repeat', 'density', 'bitmapMode', 'bitmapScanMode'],
  [RELIEF]: [...head, 'power', 'speed', 'repeat', 'density'],
};

/** How a whole canvas is worked on. */
export const planningValues = {
  isProcessByLayer: false,
  pathPlanning: 'auto',
  fillPath: 'smart',
  scanDirection: 'topToBottom',
  greedyTsp: true,
};
export const planningFields: Field[] = ['isProcessByLayer', 'pathPlanning', 'fillPath', 'scanDirection', 'greedyTsp'];
