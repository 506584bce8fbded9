import type { DeviceExtension, DeviceInfo } from '@/project/device-extension';
import type { Times } from '../job-times';

/** What each panel of a running job is given, a machine's own ones too. */
export interface PanelProps extends Times {
  ext: DeviceExtension;
  deviceInfo?: Partial<DeviceInfo>;
  supportProcessingProgress?: boolean;
}
