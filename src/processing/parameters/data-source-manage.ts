import { logger } from '@/platform/logger';
import type { DeviceExtension } from '@/project/device-extension';
import type { CanvasManager } from './canvas-parameters';
import type { DataSourceOptions } from './machine-offers';
import { PARAMETERS_CHANGED } from './change-notice';
import { ProcessingDataSource } from './processing-data-source';

/** What the extension offers, each function still called on it. */
function hooksOf(ext: DeviceExtension): DataSourceOptions {
  const { elementDataValues } = ext;
  return {
    deviceValues: ext.deviceDataValues,
    elementValues: typeof elementDataValues === 'function' ? elementDataValues.bind(ext) : elementDataValues,
    getProcessingTypes: ext.getProcessingTypes.bind(ext),
    getSpeedScope: ext.getSpeedScope?.bind(ext),
    getCuttingDropValueScope: ext.getCuttingDropValueScope?.bind(ext),
    getPowerScope: ext.getPowerScope?.bind(ext),
    getRepeatScope: ext.getRepeatScope?.bind(ext),
    parameterScopes: ext.parameterScopes,
    defaultDeviceMode: ext.config.defaultDeviceMode,
    materialExtHook: {
      materialProcessDataParse: ext.materialProcessDataParse?.bind(ext),
      beforeApplyMaterialDevicesValues: ext.beforeApplyMaterialDevicesValues?.bind(ext),
      afterApplyMaterial: ext.afterApplyMaterial?.bind(ext),
      afterDisplayPlanTypeChange: ext.afterDisplayPlanTypeChange?.bind(ext),
    },
  };
}

/** Holds the one data source of the project view. Making a machine current binds it. */
export class DataSourceManage {
  static dataSource: ProcessingDataSource | undefined;

  /** Each change of a canvas's parameters is told with its id. */
  static init(ext: DeviceExtension, canvasManager: unknown, tellChange: (canvasId: string) => void): void {
    DataSourceManage.clear();
    const source = new ProcessingDataSource(hooksOf(ext));
    source.setProcessingValidator(ext.config.processingValidator);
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
    dataSource.takeHooks(hooksOf(ext));
    dataSource.processingModes = ext.processingModes;
    dataSource.setProcessingValidator(ext.config.processingValidator);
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
