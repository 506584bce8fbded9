import { createDiscreteApi } from 'naive-ui';
import { h } from 'vue';
import { gtmDeviceException } from '@/platform/analytics/device-events';
import { sensorsTrack } from '@/platform/analytics/usage-client';
import { checkLogin } from '@/platform/check-login';
import { useMessageStore, type MessageEntry, type MessageLink, type MessageType } from '@/platform/message-store';
import { commonResource } from '@/platform/resources';
import { getDomain, getKVXStorage, getLocalUToken } from '@/platform/services/environment';
import { getCacheUnit } from '@/platform/settings';
import { taskManager } from '@/platform/tasks/task-manager';
import { useNetwork } from '@/platform/use-network';
import { getUnitData } from '@/protocol/units';
import { PrefixedStorage } from '@/platform/files/prefixed-storage';
import { QCanvasManager } from '@/project/canvases/registry';
import { useOperationStore } from '@/project/history/operation-store';
import { neighbours } from '@/project/neighbours';
import { useBitmapStore } from '@/project/stores/bitmap-store';
import { useDeviceErrorStore, useModalStore, type DeviceError } from '@/project/stores/device-stores';
import { useEditorStore } from '@/project/stores/editor-store';
import { ExtraApp, LeftPanel, useExtraAppStore, useLeftPanelStore } from '@/project/stores/panel-stores';
import { useProjectStore } from '@/project/stores/project-store';
import { useSettingStore } from '@/project/stores/setting-store';
import { useUserStore } from '@/project/stores/user-store';
import type { DeviceExtension, Values } from '@/project/device-extension';
import { KVX_DEFAULT_NAME } from '@/project/document/project-document';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { translate, type TextKey } from '@/texts';
import { useKvxDialog, useKvxModal } from '@/ui';
import { deviceGuide } from '../guide/guide-for-machines';
import { useProjectGuideStore } from '../guide/project-guide-store';
import { ExtIndexDBWrapper } from '../used-devices';
import catchModel from './attachments/chuck.glb?url';
import rollerModel from './attachments/roller.glb?url';

type Message = Pick<MessageEntry, 'key' | 'options'> & {
  /** With a way on. */
  render?: { textI18nKey: string; link: MessageLink };
  args?: Record<string, string>;
  contentI18nKey?: string;
  type?: MessageType;
  /** Names the message in usage events. */
  gtmId?: string;
  /** The machine that it is about; of others nothing is shown. */
  instanceId?: string;
};

/** How packages of machine models reach the page. Every value is read at the moment of the call. */
export class AppContext {
  private static instance: AppContext | undefined;

  static getInstance(): AppContext {
    return (this.instance ??= new AppContext());
  }

  readonly utils = {
    getKVXStorage,
    getLocalUToken,
    getDomain,
    gtmDeviceException,
    getCacheUnit,
    getUnitData,
    storage: PrefixedStorage,
    taskManager,
  };
  readonly message = this.createMessage();
  readonly dialog = useKvxDialog;
  readonly kvxDialog = useKvxDialog;
  readonly kvxModal = useKvxModal;
  readonly createElement = h;
  readonly domain = getDomain();
  readonly indexedDBWrapper = ExtIndexDBWrapper.getInstance();
  /** Among them the devices that turn a round workpiece, as models in three dimensions. */
  readonly commonResource = { ...commonResource, catchModel, rollerModel };
  readonly useNetwork = useNetwork;
  readonly t = translate;
  readonly formatMsg = translate;

  private discrete: ReturnType<typeof createDiscreteApi<'modal' | 'notification'>> | undefined;
  private get standAlone() {
    return (this.discrete ??= createDiscreteApi(['modal', 'notification']));
  }
  get modal() {
    return this.standAlone.modal;
  }
  get notification() {
    return this.standAlone.notification;
  }

  // ---- what is there

  get version() {
    return useSettingStore().version;
  }
  get canvasSelectedData() {
    return useEditorStore().selected;
  }
  get projectName(): string {
    return (useProjectStore().path || KVX_DEFAULT_NAME).split(/[\\/]/).at(-1)!;
  }
  get projectId() {
    return useProjectStore().projectID;
  }
  get instanceId() {
    return neighbours.device.currentInstanceId ?? '';
  }
  get canvasId() {
    return useEditorStore().currentId;
  }
  get backGroundInfo() {
    const { currentState, backgroundVisible, backgroundImg, backgroundBlob, backgroundImgUrl } = useEditorStore();
    const { hasBackground } = currentState;
    const backgroundEnabled = hasBackground && backgroundVisible;
    return { backgroundEnabled, hasBackground, backgroundImg, backgroundBlob, backgroundImgUrl };
  }
  get userInfo() {
    return useUserStore().userInfo;
  }
  get generateTotalTime(): number {
    return this.processingStore?.currentState.hasGenerateTotalTime ?? 0;
  }
  get layerOrder() {
    return useEditorStore().layerOrder;
  }
  get isBatchWizardOpen(): boolean {
    return Boolean(neighbours.dialogs.batchTemplateVisible);
  }
  get batchTemplateService() {
    return neighbours.batchTemplate;
  }
  get projectGuideStore() {
    return useProjectGuideStore();
  }
  get connectorStore() {
    return neighbours.device;
  }
  get projectStore() {
    return useProjectStore();
  }
  get editorStore() {
    return useEditorStore();
  }
  get userStore() {
    return useUserStore();
  }
  get operationStore() {
    return useOperationStore();
  }
  get materialStore() {
    return neighbours.materials;
  }
  get processingStore() {
    return neighbours.job.useProcessingStore?.();
  }
  get deviceErrorVisible(): boolean {
    return useDeviceErrorStore().visible;
  }
  set deviceErrorVisible(visible: boolean) {
    useDeviceErrorStore().setModalVisible(visible);
  }

  // ---- messages

  /** Gives the function that closes it: at once, unless given false. Packages take it out of here, and call it alone. */
  readonly showMessage = (message: Message): ((isImmediate?: boolean) => void) | undefined => {
    const { args, contentI18nKey = '', type = 'info', options = {}, render, gtmId, instanceId } = message;
    if (instanceId && instanceId !== this.instanceId) return undefined;
    if (gtmId) sensorsTrack('toast', { result: type === 'success' ? 'success' : 'fail', source: gtmId });
    const key = message.key || `device-${crypto.randomUUID()}`;
    useMessageStore().pushMessage({
      key,
      type,
      contentI18nKey: contentI18nKey as TextKey,
      contentI18nArgs: args,
      options,
      render: render as MessageEntry['render'],
    });
    return (isImmediate = true) => this.destroyMessage(key, isImmediate);
  };

  destroyMessage(key: string, immediateClose?: boolean): void {
    useMessageStore().destroyMessage({ key, immediateClose });
  }

  createMessage() {
    const show = (type: MessageType) => {
      const say = (contentI18nKey: string) => this.showMessage({ contentI18nKey, type });
      return Object.assign(say, { t: say });
    };
    return { info: show('info'), success: show('success'), warning: show('warning'), error: show('error') };
  }

  receiveError(error: DeviceError): void {
    useDeviceErrorStore().pushDeviceError(error);
  }
  delDeviceError(code: string | number): void {
    useDeviceErrorStore().delDeviceError(code);
  }
  closeDeviceError(code: string | number): void {
    const errors = useDeviceErrorStore();
    if (!errors.errorModalList.some(error => error.code === code)) return;
    errors.delDeviceError(code);
    if (errors.errorModalList.length === 0) errors.setModalVisible(false);
  }

  // ---- the canvas's background

  updateBackImg(image: Values, forceShow = false, instanceId?: string, canvasId?: string): void {
    const isForOthers = (instanceId && instanceId !== this.instanceId) || (canvasId && canvasId !== this.canvasId);
    if (isForOthers) return;
    const backdrop = image.img && (image.url || image.blob) ? image : { img: image };
    useEditorStore().updateCanvasBackdrop({ ...backdrop, forceShow });
  }
  clearBgImg(): void {
    useEditorStore().clearCurrentCanvasBackdrop();
  }
  updateBackVisible(visible: boolean): void {
    useEditorStore().updateBgVisible(visible);
  }
  updateLocalImg({ instanceId, img, option, canvasId }: Values): void {
    if (instanceId && instanceId !== this.instanceId) return;
    const hasImage = Boolean(img && option);
    useEditorStore().updateCanvasLocalBackdrop({ img: hasImage ? img : null, option, canvasId });
    useEditorStore().setHasCloseImg(hasImage, canvasId);
  }
  updataEditorSaveBgImgUrl(url: string | null): void {
    useEditorStore().setBgImgUrl(url);
  }

  // ---- the editor

  selectCanvasAllElement(): void {
    useEditorStore().editorSelectAll();
  }
  moveSelectElement(attributes: Values): unknown {
    return useEditorStore().updateDisplayAttr(attributes);
  }
  shapeMatch(signal?: AbortSignal) {
    return useEditorStore().shapeMatch(signal);
  }
  getShapeMatchData(): unknown {
    return useEditorStore().canvas?.getShapeMatchData();
  }
  smartFillToCanvas(request: any): unknown {
    return useEditorStore().smartFillToCanvas(request);
  }
  openSelectBgArea(request: any): unknown {
    return useBitmapStore().handleSelectBitmapArea(request);
  }
  openLeftPanel(): void {
    useLeftPanelStore().updateCurrentPanel(LeftPanel.DisplayObjectList, true);
  }
  extraAppDragglePanel(name: any, callback?: { afterExecute?(store: unknown): void }): void {
    useExtraAppStore().updateCurrentPanel(name);
    callback?.afterExecute?.(name === ExtraApp.TangentLine ? neighbours.leadLines : undefined);
  }
  curExtraAppName(): string {
    return useExtraAppStore().activePanel;
  }
  subscribeOperationEvent(...subscription: [any, any]): () => void {
    useOperationStore().subscribeEvent(...subscription);
    return () => useOperationStore().unsubscribeEvent(...subscription);
  }
  customProjectDataUpdate(data?: unknown): void {
    useCloudStorageActionStore().recordTangentLineUpdateAction(QCanvasManager.id, data);
  }

  // ---- the job

  async startJob(): Promise<void> {
    await neighbours.job.start?.();
  }
  calculateGcode(options = { isExportGcode: false }) {
    return this.processingStore?.calculateGcode(options);
  }
  uploadGcode(options?: { autoStart?: boolean }) {
    return this.processingStore?.uploadGcode(options);
  }
  callProcessing(instanceId: string, taskId: string) {
    return this.processingStore?.callProcessing(instanceId, taskId);
  }
  updateStepName(step: string): void {
    this.processingStore?.updateStepName(step);
  }
  updateTotalTime(time: number, calculating?: boolean, reset?: boolean): void {
    const store = this.processingStore;
    if (reset && store) {
      store.pauseTimer();
      store.resetTimer();
      store.resetTimeUse();
      store.resetHasGenerateTotalTime();
    }
    store?.updateTotalTime(time, calculating);
  }
  resetProcessingState(force = false): void {
    const store = this.processingStore;
    if (force || store?.currentState.stepName === 'PROCESSING') store?.reset();
  }
  changeProcessTime(ext: DeviceExtension, time: number): void {
    const record = this.processingStore?.data[ext.instanceId];
    if (record) record.hasGenerateTotalTime = time;
  }
  resetTimer(ext: DeviceExtension): void {
    const record = this.processingStore?.data[ext.instanceId];
    if (!record) return;
    record.timer?.reset();
    record.timer = null;
  }
  async correctTime(ext: DeviceExtension): Promise<void> {
    await neighbours.device.correctTime?.(ext);
  }
  updateBuildParams(_params: unknown): void {}

  // ---- the connection

  tryToConnectExt(from: string): void {
    const { ext, tryToConnectExt } = neighbours.device;
    if (ext) void tryToConnectExt?.(ext, from);
  }
  async updateExt(instanceId: string): Promise<void> {
    await neighbours.device.checkExtShouldUpdate?.(instanceId);
    await neighbours.device.downloadExt?.({ instanceId });
  }

  // ---- guides

  readonly showGuideFromDevice = deviceGuide.show;
  readonly showDeviceConnectGuide = deviceGuide.showForConnection;
  readonly showDeviceProjectGuide = deviceGuide.showForProject;
  runAfterGuideTasks(): Promise<void> {
    return useProjectGuideStore().runAfterGuideTasks();
  }

  // ---- other

  onUpdateModalVisible(name: string, visible: boolean): void {
    Object.assign(useModalStore(), { [name]: visible });
  }
  checkLogin() {
    return checkLogin();
  }
  /** The material in the machine burns easily. */
  get isDangerousMaterial(): boolean {
    return Boolean(neighbours.materials.isDangerousMaterial);
  }
  /** Finds out from the full path of a picture what lies in the machine. The guide isn't interrupted for it. */
  identityMaterial(data: unknown): unknown {
    if (useProjectGuideStore().isGuide) return undefined;
    return neighbours.materials.identityMaterial?.(data);
  }
}
