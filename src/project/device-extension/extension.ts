import type { EventEmitter } from 'eventemitter3';
import type { MachineType, PROCESSING_MODE } from '@/protocol/processing';
import type { PackageExtras } from '../package-extras';
import type { ProcessingDataSource } from '../processing-data-source';
import type {
  MachineConnecting,
  MachineParameters,
  JobBuilding,
  JobSending,
  JobCommands,
  JobScreens,
  SomeModels,
} from './abilities';
import type { DeviceInfo, Values, ExtensionConfig, ReactiveData } from './records';

/**
 * The package of a machine model, as the application uses it. One object serves one machine for the life of a view and
 * stays raw in stores: what screens follow (`connected`, `isInProcessing`, the loading flags…) are getters over
 * `reactiveData`.
 *
 * Events: "disconnect" once for each lost connection, when `connected` is already false; "UPDATE_DEVICE_INFO",
 * "HISTORY_ADD", "MARK_POSITION", "SET_KEEP_ALIVE_MESSAGE", "UPDATE_STEP", "UPDATE_MATERIAL", "validate",
 * "validateField", "CUSTOM_PROJECT_DATA_UPDATE". It hears "MARK_POSITION_DONE", "MARK_POSITION_CANCEL" and
 * "CURVE_MEASURE_CANCEL".
 */
export interface DeviceExtension
  extends
    EventEmitter,
    PackageExtras,
    MachineConnecting,
    MachineParameters,
    JobBuilding,
    JobSending,
    JobCommands,
    JobScreens,
    SomeModels {
  readonly id: string;
  readonly instanceId: string;
  readonly version: string;
  readonly config: ExtensionConfig;
  readonly lang?: Record<string, object>;
  readonly machineType: MachineType;
  readonly reactiveData: ReactiveData;
  readonly processingMode: PROCESSING_MODE;
  updateReactiveData(path: string, value: unknown): void;
  get deviceInfo(): DeviceInfo;
  /** Takes what has changed; the rest stays. */
  set deviceInfo(changes: Partial<DeviceInfo>);
  canvasId: string;
  /** Set by whoever binds it: before anything of the machine is asked that needs it. */
  dataSource: ProcessingDataSource;
  data: Values;
}
