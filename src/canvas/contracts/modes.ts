/**
 * Types only: four required switches, and mode options left unchecked.
 */
export interface ModeConfig {
  enableAlign: boolean;
  enableBool: boolean;
  enableSelect: boolean;
  enableDisplayLayerInteractive: boolean;
}

export type ModeOptions = Record<string, any>;
