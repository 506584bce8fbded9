/**
 * Names of the messages between views, and between views and the host.
 * The table that holds a name decides who receives it. Old spellings stay: stored
 * data and extensions use them.
 */

/** Handled by the tab bar view. */
export const COMMON_VIEW_EVENT = {
  FirstMinimize: 'FirstMinimize',
  SetLearning: 'SetLearning',
  PrepareDeleteTab: 'PrepareDeleteTab',
  PrepareAddEmbedTab: 'PrepareAddEmbedTab',
  PrepareAddNewTab: 'PrepareAddNewTab',
  CloseTab: 'CloseTab',
  GetTabInfo: 'GetTabInfo',
  GetCurrentTabId: 'GetCurrentTabId',
  GetTabInfoByUrl: 'GetTabInfoByUrl',
  UpdateTabInfo: 'UpdateTabInfo',
  PrepareAddNewTabAndImportFile: 'PrepareAddNewTabAndImportFile',
  MenuCloseTab: 'MenuCloseTab',
  DeleteTab: 'DeleteTab',
  ChangeTab: 'ChangeTab',
  ToggleSetting: 'ToggleSetting',
  ToggleTaskList: 'ToggleTaskList',
  ToggleConfirmModal: 'ToggleConfirmModal',
  Login: 'Login',
  Logout: 'Logout',
  StartToDeleteViews: 'StartToDeleteViews',
  ToMessageCenter: 'ToMessageCenter',
  UpdateLangOptions: 'UpdateLangOptions',
  GetFontList: 'GetFontList',
  GetProcessTaskInfo: 'GetProcessTaskInfo',
  AddDTTask: 'AddDTTask',
  GetTaskDetail: 'GetTaskDetail',
  UpdateDTTasks: 'UpdateDTTasks',
  toogleTaskListView: 'toogleTaskListView',
  GetLocalTasks: 'GetLocalTasks',
  GetHistoryTasks: 'GetHistoryTasks',
  FullProjectView: 'FullProjectView',
  ModelsShouldUpdate: 'ModelsShouldUpdate',
  CheckModelUpdate: 'CheckModelUpdate',
  CheckSoftwareUpdate: 'CheckSoftwareUpdate',
  AutoUpdaterStatus: 'AutoUpdaterStatus',
  ReloadProject: 'ReloadProject',
  showLearningGuide: 'showLearningGuide',
  GetUserInfo: 'GetUserInfo',
  GetProjectTabLength: 'GetProjectTabLength',
  IsActiveTab: 'IsActiveTab',
  TransformPDF: 'TransformPDF',
  GetMaterialListByDeviceId: 'GetMaterialListByDeviceId',
  SetMaterialToFirst: 'SetMaterialToFirst',
  AddHiddenMaterialIds: 'AddHiddenMaterialIds',
  AddMaterialList: 'AddMaterialList',
  UpdateUsingMaterialIds: 'UpdateUsingMaterialIds',
  GetUsingMaterialIds: 'GetUsingMaterialIds',
  GetAllTabId: 'GetAllTabId',
  UpdateUserSubscription: 'UpdateUserSubscription',
  SyncUserSubscription: 'SyncUserSubscription',
  ToggleExternalViewVisible: 'toggleExternalViewVisible',
  UpdateUserCustomMaterial: 'UpdateUserCustomMaterial',
  GetAutoApplyRecognition: 'GetAutoApplyRecognition',
  SetAutoApplyRecognition: 'SetAutoApplyRecognition',
  UpdateParamSchemeList: 'UpdateParamSchemeList',
  SaveLocalParamScheme: 'SaveLocalParamScheme',
  DeleteParamScheme: 'DeleteParamScheme',
  GetLocalMaterialDetail: 'GetLocalMaterialDetail',
  ToggleCommonViewByScene: 'ToggleCommonViewByScene',
  NotifyUpdateParamSchemeList: 'NotifyUpdateParamSchemeList',
  NotifySetMaterialTypeCustomize: 'NotifySetMaterialTypeCustomize',
  OpenEmbedPage: 'OpenEmbedPage',
  DownloadExt: 'DownloadExt',
  GetNetworkErrorAlreadyNotice: 'GetNetworkErrorAlreadyNotice',
  NetworkErrorAlreadyNoticed: 'NetworkErrorAlreadyNoticed',
  NoFlame: 'noFlame',
  TreatedFlame: 'treatedFlame',
  ClearExtCache: 'ClearExtCache',
  NotifyIsMaximized: 'NotifyIsMaximized',
  AidoraMessage: 'AidoraMessage',
} as const;
export type COMMON_VIEW_EVENT = (typeof COMMON_VIEW_EVENT)[keyof typeof COMMON_VIEW_EVENT];

/** Handled by the home view. */
export const HOME_VIEW_EVENT = {
  LoginResult: 'LoginResult',
  LogoutResult: 'LogoutResult',
  SetLeftMenuActive: 'SetLeftMenuActive',
  UpdateUserBadge: 'UpdateUserBadge',
  LearningComplete: 'learning-complete',
} as const;
export type HOME_VIEW_EVENT = (typeof HOME_VIEW_EVENT)[keyof typeof HOME_VIEW_EVENT];

/** Handled by the project view that `data.projectId` names. */
export const PROJECT_VIEW_EVENT = {
  ShowTabContextMenu: 'ShowTabContextMenu',
  UpdateProjectRenameData: 'UpdateProjectRenameData',
  ExitCanvasEditing: 'ExitCanvasEditing',
  UpdateProjectRenameVisible: 'UpdateProjectRenameVisible',
  SaveConfirm: 'SaveConfirm',
  LoginResult: 'LoginResult',
  LogoutResult: 'LogoutResult',
  UpdateUsedDevice: 'UpdateUsedDevice',
  ReconnectDevice: 'ReconnectDevice',
  CancelProcess: 'CancelProcess',
  StartProcess: 'StartProcess',
  PauseProcess: 'PauseProcess',
  StopProcess: 'StopProcess',
  DeviceDisconnect: 'DeviceDisconnect',
  DeviceMessage: 'DeviceMessage',
  DeviceError: 'DeviceError',
  CallProcessing: 'CallProcessing',
  AddNewViewProject: 'AddNewViewProject',
  UpdateCurrentInstanceId: 'UpdateCurrentInstanceId',
  NoFlame: 'noFlame',
  TreatedFlame: 'treatedFlame',
  OssFileTips: 'OssFileTips',
  SYNC_BACKUP_TAB_STATUS: 'SYNC_BACKUP_TAB_STATUS',
  UpdateLocalMaterial: 'UpdateLocalMaterial',
  UpdateUsingMaterial: 'UpdateUsingMaterial',
  CheckIsProcessingDevice: 'CheckIsProcessingDevice',
  ModelsUpdated: 'ModelsUpdated',
  ChangeTab: 'ChangeTab',
  OpenConnectDevice: 'OpenConnectDevice',
  OpenDeviceGuide: 'OpenDeviceGuide',
  OpenEmbedPage: 'OpenEmbedPage',
  OpenDeviceWifiConfigPanel: 'OpenDeviceWifiConfigPanel',
  SkipProjectGuide: 'SkipProjectGuide',
  CompleteProjectGuide: 'CompleteProjectGuide',
  CloudProjectDelete: 'CloudProjectDelete',
  isCurrentExtProcessing: 'isCurrentExtProcessing',
  showLearningGuide: 'showLearningGuide',
  SetTaskToHistory: 'SetTaskToHistory',
} as const;
export type PROJECT_VIEW_EVENT = (typeof PROJECT_VIEW_EVENT)[keyof typeof PROJECT_VIEW_EVENT];

/** Handled by every project view. */
export const ALL_PROJECT_VIEW_EVENT = {
  CancelDTTask: 'CancelDTTask',
  PauseDTTask: 'PauseDTTask',
  StartDTTask: 'StartDTTask',
  CallDTProcessing: 'CallDTProcessing',
} as const;
export type ALL_PROJECT_VIEW_EVENT = (typeof ALL_PROJECT_VIEW_EVENT)[keyof typeof ALL_PROJECT_VIEW_EVENT];

/** Handled by embedded pages. */
export const EMBED_PAGE_EVENT = {
  openUrl: 'openUrl',
} as const;
export type EMBED_PAGE_EVENT = (typeof EMBED_PAGE_EVENT)[keyof typeof EMBED_PAGE_EVENT];

/** Handled by the message view. */
export const MESSAGE_VIEW_EVENT = {
  SendToMessageCenter: 'SendToMessageCenter',
} as const;
export type MESSAGE_VIEW_EVENT = (typeof MESSAGE_VIEW_EVENT)[keyof typeof MESSAGE_VIEW_EVENT];

/** Handled by the host. */
export const MAIN_PROCESS_EVENT = {
  ShowTabContextMenu: 'ShowTabContextMenu',
  AddNewView: 'AddNewView',
  DeleteView: 'DeleteView',
  ChangeView: 'ChangeView',
  ToggleCommonView: 'ToggleCommonView',
  ToggleMessageView: 'ToggleMessageView',
  ViewResized: 'ViewResized',
  CloseWindow: 'CloseWindow',
  MinimizeWindow: 'MinimizeWindow',
  MaximizeWindow: 'MaximizeWindow',
  GetProjectViewId: 'GetProjectViewId',
  QuitApp: 'QuitApp',
  ReloadProjectView: 'ReloadProjectView',
  ShowAppContextMenu: 'ShowAppContextMenu',
  UpdateLanguage: 'UpdateLanguage',
  CheckUpdate: 'CheckUpdate',
  PREOJECT_RECOVER: 'PREOJECT_RECOVER',
  ENABLE_CUSTOM_HMR: 'ENABLE_CUSTOM_HMR',
  SET_LOG_FILTER_REGEX: 'SET_LOG_FILTER_REGEX',
} as const;
export type MAIN_PROCESS_EVENT = (typeof MAIN_PROCESS_EVENT)[keyof typeof MAIN_PROCESS_EVENT];

/** Sent by the host to a view about its own life. */
export const BROWSER_VIEW_EVENT = {
  BrowserViewActive: 'BrowserViewActive',
  BrowserViewInActive: 'BrowserViewInActive',
  BrowserViewDestroy: 'BrowserViewDestroy',
  BrowserViewGone: 'BrowserViewGone',
  BrowserViewExtInActive: 'BrowserViewExtInActive',
} as const;
export type BROWSER_VIEW_EVENT = (typeof BROWSER_VIEW_EVENT)[keyof typeof BROWSER_VIEW_EVENT];

/** Sent by the host to every view. */
export const ALL_VIEW_EVENT = {
  MqttMessage: 'MqttMessage',
  NetworkStatus: 'NetworkStatus',
} as const;
export type ALL_VIEW_EVENT = (typeof ALL_VIEW_EVENT)[keyof typeof ALL_VIEW_EVENT];

export const EMBED_PAGE_TAB_KEY = 'embedPage';
export const PROJECT_TAB_KEY = 'project';
export const HOME_TAB_KEY = 'home';
export const ADD_TAB_KEY = '+';
/** Tab keys that are no project. */
export const EMBED_PAGE_NAME: readonly string[] = [HOME_TAB_KEY, EMBED_PAGE_TAB_KEY, ADD_TAB_KEY];
export const TAB_ICONS: readonly string[] = [HOME_TAB_KEY, EMBED_PAGE_TAB_KEY];
export const ERROR_STATE: readonly string[] = ['noResponse'];
/** The most project tabs that may be open at once. */
export const MAX_TAB_LENGTH = 6;

/** Where a project comes from. */
export const FileType = {
  LOCAL: 'local',
  OSS: 'oss',
  CACHE: 'cache',
  CLOUD: 'cloud',
  NEW: 'new',
  LOCAL_URL: 'localURl',
  OLD_CLOUD: 'oldCloud',
} as const;
export type FileType = (typeof FileType)[keyof typeof FileType];

/** How a project was saved, or why it wasn't. */
export const SaveProjectType = {
  LOCAL: 'local',
  NO: 'no',
  CANCEL: 'cancel',
  NO_CHANGE: 'noChange',
  CLOUD: 'cloud',
} as const;
export type SaveProjectType = (typeof SaveProjectType)[keyof typeof SaveProjectType];
