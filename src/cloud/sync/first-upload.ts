import { createPromiseHandler } from '@/platform/async';
import { setProjectFileType, setToastMessage, updateCurrentProjectTabInfo } from '@/project/project-glue';
import { useEditorStore } from '@/project/stores/editor-store';
import { FileType } from '@/protocol/view-events';
import { logStorage } from '@/recovery/copy-database';
import { projectSource, type Account } from '@/recovery/project-source';
import { CloudProjectActionType, HTTP_ERROR_CODE, SyncStatus } from '@/recovery/sync-names';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { CloudSyncService, isTransportFailure, type CloudFailure } from './cloud-sync-service';
import { handleUpdateProjectCoverImage } from './cover';
import { formatProjectData, type PreparedProject } from './prepare-project';
import { forgetSentFiles, keepOwnCopies } from './send-resources';
import { handleSyncBeforeCheck, inTurn, stepEnds } from './steps';
import { handleSyncFail } from './sync-errors';
import { memory, remember } from './sync-memory';
import { handleSyncUpdateSuccess, reUploadCloudProject, toFailure } from './synchronise';

const sync = () => useCloudSyncQueueStore();

let question: ReturnType<typeof createPromiseHandler<boolean>> | undefined;
/** Asks what the project shall be called in the cloud. False when the user doesn't want it there after all. */
function askForName(): Promise<boolean> {
  question?.resolve(false);
  question = createPromiseHandler<boolean>();
  sync().firstSyncNameDialogVisible = true;
  return question.promise;
}
/** The dialog's answer. The project has its new name by then. */
export function answerName(isWanted: boolean): void {
  sync().firstSyncNameDialogVisible = false;
  question?.resolve(isWanted);
}

/** Makes a cloud project of one that isn't there yet. True when the cloud has it. */
export async function firstUploadProject(
  kind: CloudProjectActionType = CloudProjectActionType.CREATE,
  oldFileId?: string | number,
): Promise<boolean> {
  await cancelledEnds();
  if (!handleSyncBeforeCheck(true)) return false;
  const isNamed = kind !== CloudProjectActionType.CREATE || projectSource().fileType === FileType.LOCAL;
  if (!isNamed && !((await askForName()) && handleSyncBeforeCheck(true))) return false;
  useEditorStore().exitCanvasAllEditing();
  return inTurn(account => new FirstUpload(account, oldFileId).run());
}

/** An upload that the user has cancelled may still wait for its answer, after which it tidies up. */
async function cancelledEnds(): Promise<void> {
  if (![...sync().uploadingCancelStatusMap.values()].includes(true)) return;
  setToastMessage('editor.v1_0.be_saving');
  await stepEnds();
}

/** The way of a project to the cloud, for the first time. The user may cancel it. */
class FirstUpload {
  private readonly service: CloudSyncService;
  private readonly sign = Date.now();
  /** In bytes, as soon as it is known. */
  private size = 0;

  constructor(
    private readonly account: Account,
    /** Of the older service: such a project moves by itself, without a word. */
    private readonly oldFileId?: string | number,
  ) {
    this.service = new CloudSyncService(account);
  }

  private readonly isCancelled = () => sync().uploadingCancelStatusMap.get(this.sign) === true;

  /** True when the cloud has it. */
  async run(): Promise<boolean> {
    const { sign, oldFileId } = this;
    const store = sync();
    logStorage('info', 'Initial project synchronization', { fileOssId: oldFileId }, 0);
    store.uploadingCancelStatusMap.set(sign, false);
    store.$patch({
      currentUploadingSign: sign,
      syncStatus: SyncStatus.SYNCING,
      syncDynamicIconStatus: true,
      firstSyncDialogVisible: oldFileId === undefined,
    });
    try {
      return await this.send();
    } catch (error) {
      this.endFailed(error);
      return false;
    } finally {
      store.uploadingCancelStatusMap.delete(sign);
      store.$patch({ firstSyncDialogVisible: false, syncDynamicIconStatus: false, currentUploadingSign: -1 });
    }
  }

  private async send(): Promise<boolean> {
    const { account, service, oldFileId, isCancelled } = this;
    const store = sync();
    const oldProjectId = store.oldProjectId || oldFileId;
    keepOwnCopies(account);
    await deleteUploadCloudProject(service, account);
    await handleUpdateProjectCoverImage(account);
    const more = oldProjectId ? { isOldProject: true, oldProjectId } : undefined;
    const prepared = await formatProjectData({ account, everything: true, isWhole: true, more, isCancelled });
    this.size = prepared.size;
    if (isCancelled()) return false;
    const { cloudProjectId, cloudSyncTime } = await this.create(prepared);
    if (isCancelled()) {
      await deleteUploadCloudProject(service, account);
      return false;
    }
    const { state, revision, name } = prepared;
    const creators = this.otherCreators();
    await remember({ creators, cloud: state, own: state, attempts: [], names: [name] });
    store.$patch({ cloudProjectId, cloudUserId: account.uid, oldProjectId: 0 });
    setProjectFileType(FileType.CLOUD);
    void updateCurrentProjectTabInfo(cloudProjectId);
    await handleSyncUpdateSuccess({ revision, cloudSyncTime });
    // Changes that came on the way there have woken nobody.
    reUploadCloudProject();
    if (oldFileId === undefined) setToastMessage('editor.v1_0.uploaded_successfully', 'success');
    return true;
  }

  private otherCreators(): string[] {
    return memory.creators.filter(uid => uid !== this.account.uid);
  }

  /** Noted before, since the answer may get lost: the next try looks after it then. */
  private async create({ body }: PreparedProject) {
    const others = this.otherCreators();
    await remember({ creators: [...others, this.account.uid] });
    const { data, failure } = await this.service.addProject(body);
    if (!failure) return data!;
    if (!isTransportFailure(failure)) await remember({ creators: others });
    throw failure;
  }

  private endFailed(error: unknown): void {
    const { oldFileId, size } = this;
    const store = sync();
    store.syncPointer = 0;
    if (oldFileId !== undefined) store.setOldCloudProjectId(oldFileId);
    if (this.isCancelled()) return;
    const { code } = Object(error) as CloudFailure;
    handleSyncFail(code === undefined ? toFailure(error) : (error as CloudFailure), size, oldFileId === undefined);
  }
}

/** An earlier creation may have taken effect without anybody knowing: the user wants one project, not two. */
async function deleteUploadCloudProject(service: CloudSyncService, { uid }: Account): Promise<void> {
  if (!memory.creators.includes(uid)) return;
  const { failure } = await service.deleteProject({ localProjectId: projectSource().projectId });
  // It may as well never have arrived there.
  if (failure && failure.code !== HTTP_ERROR_CODE.PROJECT_NOT_EXIST) throw failure;
  forgetSentFiles();
  await remember({ creators: memory.creators.filter(one => one !== uid) });
}

/** The running upload notices at its next turn; what it has created by then goes again. */
export function cancelUploadCloudProject(): void {
  const store = sync();
  logStorage('info', 'Cancel upload cloud project', undefined, 0);
  if (store.currentUploadingSign >= 0) store.uploadingCancelStatusMap.set(store.currentUploadingSign, true);
  store.$patch({ firstSyncDialogVisible: false, syncDynamicIconStatus: false, syncStatus: SyncStatus.NOT_SYNC });
  store.setSyncErrorInfo();
}
