export { COMMAND, FRAME_FILE, MACHINE_LIMITS, PATHS } from '../../src/protocol/machine-commands';
export { type MachineOptions, type ModelName, SimulatedMachine } from './machine';
export type { Move } from './move-record';
export { NetworkSide } from './network-side';
export { SerialSide } from './serial-side';
