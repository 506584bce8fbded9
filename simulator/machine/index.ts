export { type ModelName, SimulatedMachine } from './machine';
export { NetworkSide } from './network-side';
export { SerialSide } from './serial-side';
