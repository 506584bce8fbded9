import type { builtInFields } from '@/processing/fields/built-in-fields';
import type { ExtensionConfig, ProcessingTypeDescriptor, Scope, Values } from '@/project/device-extension';
import type { LaserValues } from '@/protocol/element-parameters';
import type { PROCESSING_MODE } from '@/protocol/processing';

/** Name of a field that the application knows, or one of our own. */
export type Field = keyof typeof builtInFields | { name: string; [attribute: string]: unknown };

/** What a job passes on, and what says how an element is worked on at all. */
type ElementValue = keyof LaserValues | 'processIgnore' | 'processingType' | 'materialType' | 'powerRange';
export type ElementField =
  (keyof typeof builtInFields & ElementValue) | { name: ElementValue; [attribute: string]: unknown };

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
export interface Model<Type extends string = string> {
  config: ExtensionConfig & {
    acceleration: number;
    travelSpeed: number;
    /** How much light may show the way of framing, in percent. Without it there is none: it would mark, or be unseen. */
    framingLight?: number;
  };
  /** In the order in which they are offered. */
  modes: ModeOption[];
  types: (ProcessingTypeDescriptor & { value: Type })[];
  /** By processing type: what an element starts with, and the form that shows it. */
  elementValues: Record<NoInfer<Type>, LaserValues>;
  elementFields: Record<NoInfer<Type>, ElementField[]>;
  /** By mode: what a canvas starts with, and the forms for it. */
  deviceValues: Record<string, Values>;
  deviceFields: Record<string, Field[]>;
  deviceRules?: Record<string, unknown[]>;
  hasRotaryAttachmentCatch?: boolean;
  speedScope?(deviceValues: Values, elementValues: Values): Scope;
}

/** The compiler holds the lists to the types that the model offers. */
export const defineModel = <const Type extends string>(model: Model<Type>): Model => model;
