/**
 * Every message between views, and between views and the host. A new one is one line: its name, what it carries and what
 * it is answered with. The group that holds a name decides who receives it, and no name stands in two groups.
 */

import type { AutoUpdaterStatus } from './application-update';
import type { LogFilter } from './log-filter';
import type { JobReport } from './machine-report';
import type { Material } from './materials';
import type { MessageNotice } from './message-record';
import type { ParamScheme } from './param-scheme';
import type { Bounds } from './shell-page';
import type { TabRecord, TabRequest } from './tabs';
import type { TaskRecord } from './tasks';

/** Only for the compiler: at run time a message is its name. */
export interface Message<Data, Answer> {
  readonly types?: (data: Data) => Answer;
}
const message = <Data = undefined, Answer = void>(): Message<Data, Answer> => ({});

interface ById {
  id?: string;
}
type MaterialId = number | string;
interface SchemeLists {
  localList: ParamScheme[];
  cloudList: ParamScheme[];
}
/** The place of a control, asked for by its selector; the answer brings the question along. */
interface PlaceQuestion {
  element: string;
  alias?: string;
  offset?: { x: number; y: number };
}
interface LoginRequest {
  platform?: string;
  from?: string;
  /** Under this name the asking page waits for the answer. */
  loginKey?: string;
  data?: { ut?: string };
  /** Of the web page that asks; none for our own pages. */
  origin?: string;
}
/** Whatever a web page sends. */
interface Untrusted {
  [field: string]: unknown;
}
/** A job of a machine that a project steers. */
interface JobMessage {
  extInstanceId: string;
  taskId?: string;
}
interface DeviceReport {
  connectIdentity: string;
  id?: string;
  /** In the machine's own words, which its package reads. */
  msg?: any;
  error?: unknown;
}
interface UserInfo {
  uid?: string;
  [field: string]: any;
}
interface User {
  ut?: string;
  userInfo?: UserInfo;
  subscriptionType?: number;
}
interface GuideNotice {
  projectID: string;
  fromDevice?: boolean;
}

// ---- asked with `postMessageToMain(name, data)`, and answered

const toTabBar = {
  // Tabs
  PrepareAddNewTab: message<TabRequest | undefined>(),
  PrepareAddEmbedTab: message<{ pageKey?: string; query?: string; title?: string }>(),
  PrepareAddNewTabAndImportFile: message<{ token: string; certType?: string }>(),
  PrepareDeleteTab: message<string | { id: string }, boolean>(),
  MenuCloseTab: message<string | { id: string }>(),
  CloseTab: message<string | ById | undefined>(),
  DeleteTab: message<{ id: string }>(),
  /** Whether the application ends. */
  StartToDeleteViews: message<undefined, boolean>(),
  GetTabInfo: message<string | ById | undefined, TabRecord | undefined>(),
  GetTabInfoByUrl: message<string, TabRecord | undefined>(),
  GetCurrentTabId: message<undefined, string>(),
  GetAllTabId: message<undefined, string[]>(),
  GetProjectTabLength: message<undefined, number>(),
  IsActiveTab: message<{ tabId: string }, boolean>(),
  UpdateTabInfo: message<Partial<TabRecord> & { needSending?: boolean }>(),
  ReloadProject: message<{ id: string }>(),
  FullProjectView: message<{ full: boolean }>(),
  OpenEmbedPage: message<{ url: string }>(),

  // The window and the tab bar's own dialogs
  FirstMinimize: message(),
  NotifyIsMaximized: message<boolean>(),
  ToggleSetting: message<{ status: boolean }>(),
  ToggleCommonViewByScene: message<{ key: string; visible: boolean }>(),
  /** Heard by no page of ours: `toogleTaskListView` opens the list of jobs. */
  ToggleTaskList: message<boolean>(),
  ToggleConfirmModal: message<object>(),
  toogleTaskListView: message<boolean>(),
  /** Heard by no page of ours: `SendToMessageCenter` adds a message. */
  ToMessageCenter: message(),
  ClearExtCache: message(),
  UpdateLangOptions: message(),

  // The user
  Login: message<LoginRequest | undefined>(),
  Logout: message<{ origin: string }>(),
  GetUserInfo: message<undefined, User>(),
  SetLearning: message<{ machineType?: string }>(),
  UpdateUserSubscription: message(),

  // Jobs
  /** From the page that began a job, and from the host, which follows its machine. */
  GetProcessTaskInfo: message<TaskRecord | JobReport>(),
  GetJobRuns: message<undefined, boolean>(),
  GetTaskDetail: message<string, TaskRecord | undefined>(),
  GetLocalTasks: message<undefined, { processingTasks: TaskRecord[]; historyTasks: TaskRecord[] }>(),
  GetHistoryTasks: message<undefined, TaskRecord[]>(),
  AddDTTask: message<TaskRecord>(),
  UpdateDTTasks: message<TaskRecord[]>(),

  // Materials and parameters
  GetLocalMaterialDetail: message<{ materialId: MaterialId }, Material | null>(),
  /** JSON text of the list. */
  GetMaterialListByDeviceId: message<{ deviceId: string }, string>(),
  SetMaterialToFirst: message<{ materialId: MaterialId }>(),
  AddMaterialList: message<{ materialListJsonStr: string; isFromFile?: boolean }>(),
  AddHiddenMaterialIds: message<{ materialIds: MaterialId[] }>(),
  /** By project and canvas. */
  UpdateUsingMaterialIds: message<Record<string, Record<string, MaterialId>>>(),
  GetUsingMaterialIds: message<undefined, MaterialId[]>(),
  UpdateUserCustomMaterial: message(),
  GetAutoApplyRecognition: message<undefined, boolean>(),
  SetAutoApplyRecognition: message<{ autoApplyRecognition: boolean }>(),
  GetNetworkErrorAlreadyNotice: message<undefined, boolean>(),
  NetworkErrorAlreadyNoticed: message(),
  UpdateParamSchemeList: message<undefined, SchemeLists>(),
  SaveLocalParamScheme: message<ParamScheme[], boolean>(),
  DeleteParamScheme: message<{ id: string; isCloud?: boolean }, boolean>(),

  // Packages and updates
  ModelsShouldUpdate: message<{ projectId: string }, boolean>(),
  CheckModelUpdate: message(),
  CheckSoftwareUpdate: message<{ needCheckRemind?: boolean; from?: string; forceInstallerMode?: boolean }, unknown>(),
  AutoUpdaterStatus: message<AutoUpdaterStatus>(),
  /** 0 and 1: try the connection again; 2: give it up. */
  DownloadExt: message<undefined, number>(),

  // What only the tab bar's page can do
  /** Fonts by family, as `fonts` knows them. */
  GetFontList: message<{ isNew: boolean }, object>(),
  TransformPDF: message<
    { buffer: ArrayBuffer | Uint8Array; type?: string },
    { buffer: ArrayBuffer; fileName: string; type: string } | null
  >(),
  AidoraMessage: message<{ data?: string }>(),
};

const toHome = {
  /** Is answered once the home page has something to see. */
  AwaitHome: message(),
  SetLeftMenuActive: message<{ key: string }>(),
  UpdateUserBadge: message(),
  /** A project was opened or saved. */
  RecentProjectsChange: message(),
  'learning-complete': message<{ machineType?: string }>(),
};

/** To the project that `data.projectId` names. */
const toProject = {
  UpdateProjectRenameData: message<{ visible: boolean; name: string }>(),
  /** Heard by no page of ours. */
  UpdateProjectRenameVisible: message<{ visible: boolean }>(),
  ExitCanvasEditing: message<object>(),
  SaveConfirm: message<{ data: string }>(),
  /** Whether the project's file holds something by now that this page has neither read nor written. */
  HasOtherContent: message<object, boolean>(),
  /** The page is about to go without its project having been closed. */
  KeepWork: message<null>(),
  /** Is answered when the user presses something there, or has come to a job's screens. */
  AwaitPress: message<object>(),
  openProjectEmbedPage: message<{ url: string }>(),
  /** Heard by no page of ours. */
  OssFileTips: message<object>(),
  SYNC_BACKUP_TAB_STATUS: message<object>(),
  ModelsUpdated: message<object>(),

  // Machines and jobs
  ReconnectDevice: message<{ extInstanceId: string }, boolean>(),
  CheckIsProcessingDevice: message<{ instanceId: string }, boolean>(),
  isCurrentExtProcessing: message<{ instanceId: string }, boolean>(),
  UpdateCurrentInstanceId: message<JobMessage>(),
  CallProcessing: message<JobMessage>(),
  StartProcess: message<JobMessage>(),
  PauseProcess: message<JobMessage>(),
  CancelProcess: message<JobMessage>(),
  StopProcess: message<JobMessage>(),
  SetTaskToHistory: message<JobMessage>(),
};

const toAllProjects = {
  CallDTProcessing: message<JobMessage>(),
  CancelDTTask: message<JobMessage>(),
  PauseDTTask: message<JobMessage>(),
  StartDTTask: message<JobMessage & { status?: string }>(),
};

/** To the embedded web page's tab that `data.projectId` names. */
const toEmbedPage = {
  openUrl: message<{ data?: string }>(),
};

const toMessageCentre = {
  SendToMessageCenter: message<MessageNotice>(),
  /** Whether a machine is at work: then little may cover the window. */
  SetJobRuns: message<boolean>(),
};

const toHost = {
  AddNewView: message<ById & { pageUrl?: string; [field: string]: unknown }, { id: string }>(),
  /** The tab bar will want a project's view under this id, or none for now. */
  PrepareView: message<{ id?: string }>(),
  DeleteView: message<{ deleteId: string; targetId?: string }, { id: string }>(),
  ChangeView: message<{ id: string; needInitDeviceInfo?: boolean }>(),
  ReloadProjectView: message<string | { id: string }>(),
  /** The id of the view that asks; for a project also the project's. */
  GetProjectViewId: message<undefined, string>(),
  /** The ids of all projects that have a view, crashed ones included. */
  GetOpenProjects: message<undefined, string[]>(),
  ToggleCommonView: message<{ type: 'max' | 'min' }>(),
  /** Where the tab bar shows a tip below its strip, or nowhere. */
  ShowTip: message<Bounds | undefined>(),
  ToggleMessageView: message<{ type: 'max' | 'min' | 'size'; size?: Partial<Bounds> }>(),
  ViewResized: message(),
  MinimizeWindow: message(),
  MaximizeWindow: message(),
  CloseWindow: message(),
  QuitApp: message(),
  ShowTabContextMenu: message<{ id: string; name: string; x: number; y: number }>(),
  ShowAppContextMenu: message<{ x?: number; y?: number } | undefined>(),
  UpdateLanguage: message<{ langKey?: string; i18nData: unknown }>(),
  CheckUpdate: message(),
  ENABLE_CUSTOM_HMR: message<{ enable: boolean }>(),
  SET_LOG_FILTER_REGEX: message<{ config: LogFilter | null; persist: boolean }>(),
};

// ---- told, without an answer

/** By the host to single views; what its machines say, to all projects. */
const fromHost = {
  DeviceMessage: message<DeviceReport>(),
  DeviceError: message<DeviceReport>(),
  DeviceDisconnect: message<DeviceReport>(),
  BrowserViewActive: message<null>(),
  BrowserViewInActive: message<null>(),
  BrowserViewDestroy: message<null>(),
  BrowserViewExtInActive: message<null>(),
  /** The page of the tab has crashed. */
  BrowserViewGone: message<{ id: string }>(),
  ChangeTab: message<{ id: string; needInitDeviceInfo?: boolean }>(),
  PREOJECT_RECOVER: message<{ id: string }>(),
};

/** With `postMessageToAllView({ action: name, …fields })`; the sender hears them too. */
const toEveryView = {
  LoginResult: message<{ data: User }>(),
  LogoutResult: message<object>(),
  SyncUserSubscription: message<{ data: number }>(),
  'close-passport-modal': message<{ reason?: string }>(),
  'close-passport-login-modal': message<{ reason?: string }>(),
  'network-error': message<{ data?: object; status?: string }>(),
  /** Heard by no page of ours. */
  NetworkStatus: message<{ data?: unknown }>(),
  /** JSON text. */
  MqttMessage: message<{ payload: string }>(),
  LanguageChange: message<{ value: string }>(),

  AddNewViewProject: message<object>(),
  ProjectRename: message<{ data: Partial<TabRecord> }>(),
  updateCloudProjectList: message<{ from?: string }>(),
  CloudProjectDelete: message<{ data: { cloudProjectId?: string; projectId?: string } }>(),
  activeHomeTab: message<object>(),
  openHomeEmbedPage: message<{ payload: { url: string } }>(),
  /** The user has to learn how to work safely with a kind of machine. */
  needLearning: message<{ data: { machineType?: string } }>(),
  /** By kind of machine, under the name by which it is kept. */
  IsLearningComplete: message<{ [kind: string]: unknown }>(),
  openVivra: message<{ projectId: string }>(),
  importImageOutSide: message<{ projectId: string; payload: { url: string } }>(),
  /** What a project copies is on its way to the clipboard, or there. */
  copying: message<{ data: { id: string; isTaken: boolean } }>(),
  webCommandSelectMaterialOutSide: message<{ projectId: string; payload: Untrusted }>(),

  usbChange: message<{ data: { status: string } }>(),
  UpdateUsedDevice: message<object>(),
  OpenDeviceWifiConfigPanel: message<object>(),
  OpenConnectDevice: message<{ projectID: string }>(),
  noFlame: message<{ payload?: unknown }>(),
  treatedFlame: message<{ payload?: unknown }>(),
  UpdateLocalMaterial: message<object>(),
  UpdateUsingMaterial: message<object>(),
  NotifyUpdateParamSchemeList: message<{ value: SchemeLists }>(),
  /** The ids of sets that are gone. */
  NotifySetMaterialTypeCustomize: message<{ value: string[] }>(),
  showParamSchemeManageModal: message<object>(),
  getCommonParamSchemeList: message<object>(),

  openMessageCenter: message<object>(),
  /** From now on messages may come up by themselves. */
  OpenNotifyListenerEvent: message<object>(),
  /** A machine whose messages are wanted. */
  messageCenterTopicDevice: message<{ payload: { productID?: string; snCode?: string } }>(),
  toggleMessageView: message<{ show: boolean }>(),
  updateUnreadCount: message<{ count?: number }>(),
  toggleExternalViewVisible: message<{ data: { name: string; visible: boolean } }>(),
  viewSoftwareUpdateResult: message<object>(),

  // The newcomer's guide lies in the tab bar and asks every page for the places of its controls.
  getElementPosition: message<{ payload: PlaceQuestion }>(),
  updateElementPosition: message<{
    result: { left: number; top: number; width: number; height: number };
    origin: PlaceQuestion;
  }>(),
  projectMounted: message<object>(),
  reshowGuide: message<{ from?: string; options?: unknown; autoShowProjectGuide?: boolean }>(),
  completeGuide: message<object>(),
  OpenDeviceGuide: message<GuideNotice>(),
  SkipProjectGuide: message<GuideNotice>(),
  CompleteProjectGuide: message<GuideNotice>(),
  showLearningGuide: message<{
    payload: { machineType?: string; snCode?: string; noDefinedGuide?: boolean; storageTimeKey?: string };
  }>(),
  showVarObjectBatchProcessGuide: message<object>(),
  skipHomeGuide: message<object>(),
};

/** By web pages that a view shows. Their senders are known by then; what they carry is not to be trusted. */
const fromWebPage = {
  'qarro-login': message<LoginRequest & Untrusted>(),
  'qarro-logout': message<Untrusted>(),
  'route-change': message<Untrusted>(),
  'certificate-processing': message<Untrusted>(),
  openCraftletFile: message<Untrusted>(),
  webCommandOpenProject: message<Untrusted>(),
  webCommandOpenImage: message<Untrusted>(),
  webCommandBatchOpenImage: message<Untrusted>(),
  webCommandSelectMaterial: message<Untrusted>(),
  getBatchFillSupport: message<Untrusted, boolean>(),
};

/** By receiver, as the bridge knows them. */
export const ASKED_MESSAGES = {
  COMMON_VIEW: toTabBar,
  HOME_VIEW: toHome,
  PROJECT_VIEW: toProject,
  ALL_PROJECT_VIEW: toAllProjects,
  EMBED_PAGE: toEmbedPage,
  MESSAGE_VIEW: toMessageCentre,
  MAIN_PROCESS: toHost,
};
export const TOLD_MESSAGES = { HOST: fromHost, EVERY_VIEW: toEveryView, WEB_PAGE: fromWebPage };

// ---- what the compiler makes of it

type Groups = typeof ASKED_MESSAGES & typeof TOLD_MESSAGES;
type Union<T> = T[keyof T];
type Flat<Table> =
  Union<{ [Group in keyof Table]: (all: Table[Group]) => void }> extends (all: infer All) => void ? All : never;

export type ViewMessages = Flat<Groups>;
export type ViewMessageName = keyof ViewMessages;
export type AskedMessageName = keyof Flat<typeof ASKED_MESSAGES>;
/** Their fields lie in the message itself; those of all others in its `data`. */
export type OpenMessageName = keyof typeof toEveryView | keyof typeof fromWebPage;
export type HostMessageName = keyof typeof toHost;

export type AnswerOf<Name extends ViewMessageName> =
  ViewMessages[Name] extends Message<any, infer Answer> ? Answer : never;
/** What the receiver gets. */
export type DataOf<Name extends ViewMessageName> = ViewMessages[Name] extends Message<infer Data, any> ? Data : never;
/** What the asker says: to reach a project or an embedded page it names it. */
export type AskedData<Name extends AskedMessageName> = Name extends keyof typeof toProject | keyof typeof toEmbedPage
  ? (DataOf<Name> extends undefined ? unknown : DataOf<Name>) & { projectId: string }
  : DataOf<Name>;

type Twice = Union<{
  [Group in keyof Groups]: Extract<
    keyof Groups[Group],
    Union<{ [Other in Exclude<keyof Groups, Group>]: keyof Groups[Other] }>
  >;
}>;
// Fails with the names that stand in two groups.
null satisfies [Twice] extends [never] ? null : Twice;
