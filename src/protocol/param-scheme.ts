import { LASER_SCOPES } from './element-parameters';

/** A named set of processing parameters of one processing type. */
export interface ParamScheme {
  id: string;
  name: string;
  processingType: string;
  data: Record<string, unknown>;
  processingMode?: string;
  /** The machine that it was saved with. */
  deviceCreate?: string;
  devicePower?: string;
  /** The machine models that it is offered for. */
  associationDevice?: string[];
  /** Milliseconds since 1970. */
  createdAt?: number;
  updateAt?: number;
  /** Of a cloud scheme: the local one that it came from. */
  associationId?: string;
}

/** The most sets of parameters that the user can keep for one processing type. */
export const MAX_PARAMS_NUM = 100;

/** When it got its present content. One that was never changed has it from its beginning. */
export const lastChangeOf = ({ updateAt, createdAt }: Pick<ParamScheme, 'updateAt' | 'createdAt'>): number =>
  updateAt ?? createdAt ?? 0;

/** A number, also one that was written as a text. */
export const isNumeric = (value: unknown): boolean =>
  typeof value === 'string' ? value.trim() !== '' && Number.isFinite(Number(value)) : Number.isFinite(value);

const NUMBERS = ['speed', ...Object.keys(LASER_SCOPES)];

/** What keeps a scheme of a file or a project from being taken. Settings may be missing. */
export function flawOf(scheme: unknown): string | undefined {
  const { id, name, processingType, data } = Object(scheme) as Partial<ParamScheme>;
  if (!id) return 'no id';
  if (typeof name !== 'string' || typeof processingType !== 'string') return 'no name or processing type';
  if (typeof data !== 'object' || data === null) return 'no data';
  const wrong = NUMBERS.find(field => (data[field] ?? undefined) !== undefined && !isNumeric(data[field]));
  return wrong && `no number as ${wrong}`;
}
