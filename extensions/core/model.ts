import type { ExtensionConfig, ProcessingTypeDescriptor, Scope, Values } from '@/project/device-extension';
import type { LaserValues } from '@/protocol/element-parameters';
import type { PROCESSING_MODE } from '@/protocol/processing';

/** Name of a field that the application knows, or one of our own. */
export type Field = string | { name: string; [attribute: string]: unknown };

export interface ModeOption {
  value: PROCESSING_MODE;
  label: string;
  icon: string;
  /** Name of the picture that shows the mode. */
  image: string;
  tooltips?: string;
  [attribute: string]: unknown;
}

/** All that sets one machine model apart from another. */
export interface Model {
  config: ExtensionConfig & {
    acceleration: number;
    travelSpeed: number;
    /** How much light may show the way of framing, in percent. Without it there is none: it would mark, or be unseen. */
    framingLight?: number;
  };
  /** In the order in which they are offered. */
  modes: ModeOption[];
  types: ProcessingTypeDescriptor[];
  /** By processing type: what an element starts with, and the form that shows it. */
  elementValues: Record<string, LaserValues>;
  elementFields: Record<string, Field[]>;
  /** By mode: what a canvas starts with, and the forms for it. */
  deviceValues: Record<string, Values>;
  deviceFields: Record<string, Field[]>;
  deviceRules?: Record<string, unknown[]>;
  hasRotaryAttachmentCatch?: boolean;
  speedScope?(deviceValues: Values, elementValues: Values): Scope;
}
