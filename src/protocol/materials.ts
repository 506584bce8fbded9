/** Materials, as the service and the files of projects hold them. */

export const USER_MATERIAL_CHANNEL = '/user/';
export const OFFICIAL_MATERIAL_CHANNEL = '/qarro/';

/** How the material service names a model, a mode or a choice. */
export interface CodedName {
  code?: string | number;
  name?: string | number;
}

/** One machine's parameters for a material, as the material service gives them. */
export interface MaterialRow {
  id?: unknown;
  name?: unknown;
  deviceMode?: CodedName;
  processingMode?: CodedName;
  processingType?: CodedName;
  laserPower?: CodedName;
  minPower?: number;
  power?: number;
  planType?: CodedName | string;
  paraMatrix?: unknown;
  matrixInfo?: unknown;
  [field: string]: unknown;
}

export interface Material {
  id?: number | string;
  machineParas?: MaterialRow[];
  processingData?: Record<string, unknown>;
  [field: string]: unknown;
}
