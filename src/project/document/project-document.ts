import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import type { CanvasParameters } from '../processing-data-source';

/** What the project needs of its machine, kept as it came while no machine is chosen. */
export interface DeviceBlock {
  id: string;
  power: number | number[];
  data?: Map<string, CanvasParameters>;
  materialList: unknown[];
  materialTypeList: unknown[];
  customProjectData?: unknown;
  /** Of old documents, read in place of `data`. */
  smbData?: Map<string, CanvasParameters>;
  [key: string]: unknown;
}

/** The parameters of each canvas, whatever version has written them. */
export const parametersIn = ({ data, smbData }: Partial<DeviceBlock> = {}): Map<string, CanvasParameters> =>
  [data, smbData].find(parameters => parameters instanceof Map && parameters.size > 0) ?? new Map();

/** What is said of the machine beside the parameters, in one record. */
export function machineIn({ device, extId = '', extName }: Partial<ProjectDocument>) {
  const { data: _data, smbData: _old, ...info } = device ?? ({} as Partial<DeviceBlock>);
  return { ...info, extId, extName };
}

export interface WriteEntry {
  version?: string;
  date: number;
  ua?: string;
}

/** The content of a project file. */
export interface ProjectDocument {
  canvasId: string;
  canvas: CanvasRecord[];
  extId: string;
  extName?: string;
  device: DeviceBlock;
  version: string;
  created: number;
  modify: number;
  ua: string;
  meta: WriteEntry[];
  cover?: string;
  minRequiredVersion: string;
}

export const KVX_DEFAULT_NAME = 'Untitled.kvx';
export const MOST_CANVASES = 10;
