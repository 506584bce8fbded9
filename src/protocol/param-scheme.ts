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
