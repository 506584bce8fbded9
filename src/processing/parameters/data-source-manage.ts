import { logger } from '@/platform/logger';
import type { DeviceExtension } from '@/project/device-extension';
import { MachineOffers } from './machine-offers';
import { PARAMETERS_CHANGED, ProcessingDataSource, type CanvasManager } from './processing-data-source';

/** Holds the one data source of the project view. Making a machine current binds it. */
export class DataSourceManage {
  static dataSource: ProcessingDataSource | undefined;

  /** Each change of a canvas's parameters is told with its id. */
  static init(ext: DeviceExtension, canvasManager: unknown, tellChange: (canvasId: string) => void): void {
    DataSourceManage.clear();
    const source = new ProcessingDataSource(new MachineOffers(ext));
    source.canvasManager = canvasManager as CanvasManager;
    source.on(PARAMETERS_CHANGED, tellChange);
    DataSourceManage.dataSource = source;
    ext.dataSource = source;
    source.canvasManager?.canvas?.clearSelected();
    logger.info('=> data source init');
  }

  /** The records stay as they are until they are rebuilt for the machine. */
  static update(ext: DeviceExtension): void {
    const { dataSource } = DataSourceManage;
    if (!dataSource) return;
    dataSource.machine = new MachineOffers(ext);
    ext.dataSource = dataSource;
  }

  static clear(): void {
    const { dataSource } = DataSourceManage;
    if (!dataSource) return;
    dataSource.emit('reset');
    dataSource.dispose();
    DataSourceManage.dataSource = undefined;
  }
}
