import EventEmitter from 'eventemitter3';
import { MAIN_PROCESS_EVENT } from '@/protocol/view-events';
import { postMessageToMain } from './view-messages';

/** Dialogs, panels and guides of the tab bar view that need more room than its strip. */
export const CommonViewScenes = {
  Setting: 'Setting',
  Login: 'Login',
  NewBieGuide: 'NewBieGuide',
  TaskManagement: 'TaskManagement',
  ParamSchemeManage: 'ParamSchemeManage',
  SoftwareClose: 'SoftwareClose',
  SoftwareUpdate: 'SoftwareUpdateFind',
  SoftwareUpdateLatest: 'SoftwareUpdateLatest',
  AlgorithmPackageDownload: 'AlgorithmPackageDownload',
  FirmwareUpdateTool: 'FirmwareUpdateTool',
  Aidora: 'Aidora',
  ExtUpdate: 'ExtUpdate',
  ProjectClose: 'ProjectClose',
  FlameFalseDetectedModal: 'FlameFalseDetectedModal',
  LogFilterModal: 'LogFilterModal',
  ClearExtCache: 'ClearExtCache',
} as const;
export type CommonViewScenes = (typeof CommonViewScenes)[keyof typeof CommonViewScenes];

class CommonViewManager {
  /** "toggle" carries the size that the view takes. */
  readonly $ev = new EventEmitter<{ toggle: [type: 'max' | 'min'] }>();
  private readonly open = new Set<CommonViewScenes>();

  get openScenes(): CommonViewScenes[] {
    return [...this.open];
  }

  toggleCommonViewByScene({ key, visible }: { key: CommonViewScenes; visible: boolean }): void {
    if (visible) this.open.add(key);
    else this.open.delete(key);
    this.updateCommonView();
  }

  /** The view covers the whole window while any scene is open. */
  updateCommonView(): void {
    const type = this.open.size > 0 ? 'max' : 'min';
    postMessageToMain(MAIN_PROCESS_EVENT.ToggleCommonView, { type }).catch((error: unknown) =>
      console.error('=> toggle common view', error),
    );
    this.$ev.emit('toggle', type);
  }
}

export const commonViewManager = new CommonViewManager();
