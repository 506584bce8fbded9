/*
 * Turns a failed or refused synchronisation step into what the user sees: a status, an entry in
 * the queue store, a message and sometimes a dialog. One handler takes failures of steps that ran,
 * another takes the reasons why a step didn't begin; both build a notice, store it, and show it if
 * it is new or asked for. The module variable `told` links them: it holds the last code, so that
 * steps which repeat by themselves stay quiet until a success clears it. A later attempt by the
 * user reads the stored code back to choose a dialog.
 */
import { checkLogin } from '@/platform/check-login';
import { useMessageStore } from '@/platform/message-store';
import { CUSTOM_ERROR_CODE, HTTP_ERROR_CODE, SyncCheckStatus, SyncStatus } from '@/recovery/sync-names';
import { logStorage } from '@/recovery/copy-database';
import { useCloudSyncQueueStore, type SyncError } from '@/recovery/sync-queue-store';
import type { TextKey } from '@/texts/text-keys';
import { isTransportFailure, type CloudFailure } from './cloud-sync-service';
import { resetProjectStatus } from './leave-cloud';

// What the user sees of a synchronisation that goes wrong.

type Notice = Omit<SyncError, 'renderInfo'> & { message: TextKey | ''; link?: [label: TextKey, open: () => void] };

const sync = () => useCloudSyncQueueStore();
/**
 * A login that rejects is dropped here, because a click handler has nobody to pass the rejection
 * on to.
 */
const logIn = () => void checkLogin().catch(() => undefined);
const showAccountError = () => void (sync().showLoginAccountError = true);

/**
 * Looked up by numeric code. An entry may bring its own `type`, which then replaces the usual
 * 'warning'; only SPACE_FULL does so. The link handlers run on a click, so they fetch the store at
 * that time.
 */
const SERVICE_FAILURES: Record<number, Omit<Notice, 'code' | 'type'> & { type?: SyncError['type'] }> = {
  [HTTP_ERROR_CODE.UNKNOWN_ERROR]: { message: 'editor.v1_0.unknown_error_please' },
  [HTTP_ERROR_CODE.DB_CONNECT_ERROR]: { message: 'editor.v1_0.unknown_error_please_2' },
  [HTTP_ERROR_CODE.DB_RUN_ERROR]: { message: 'editor.v1_0.unknown_error_please_3' },
  [HTTP_ERROR_CODE.PARAM_ERROR]: { message: 'editor.v1_0.unknown_error_please_4' },
  [HTTP_ERROR_CODE.UTOKEN_INVALID]: {
    message: 'editor.v1_0.login_session_expired',
    link: ['editor.v1_0.log_in', logIn],
  },
  [HTTP_ERROR_CODE.SPACE_FULL]: {
    message: 'editor.v1_0.unable_to_upload',
    type: 'error',
    link: ['editor.v1_0.view_detail', () => (sync().showSpaceFullDialog = true)],
  },
  [HTTP_ERROR_CODE.PROJECT_SIZE_ERROR]: { message: 'editor.v1_0.parsing_failed_please_2' },
  [HTTP_ERROR_CODE.REQUEST_FORMAT_ERROR]: { message: 'editor.v1_0.parsing_failed_please_3' },
  [HTTP_ERROR_CODE.NO_PERMISSION]: {
    message: 'editor.v1_0.no_permission_upload',
    link: ['editor.v1_0.view_detail', showAccountError],
  },
  [HTTP_ERROR_CODE.VERSION_OUT_OF_DATE]: {
    message: 'editor.v1_0.version_please_refresh',
    link: ['editor.v1_0.view_detail', () => (sync().showVersionUpdateDialog = true)],
  },
};
const UNKNOWN = 'editor.v1_0.unknown_error_please_2';

/**
 * Without a link the label is undefined and the message goes out as plain content; with one it
 * goes out as a render description. An empty message shows nothing.
 */
function show({ message, type, link }: Notice): void {
  if (!message) return;
  const [labelI18nKey, onClick] = link ?? [];
  useMessageStore().pushMessage({
    key: crypto.randomUUID(),
    type,
    options: { duration: 3000, keepAliveOnHover: true },
    ...(labelI18nKey
      ? { render: { textI18nKey: message, link: { labelI18nKey, onClick } } }
      : { contentI18nKey: message }),
  });
}

/**
 * Stores the notice even when it isn't shown, since handleSetToastMessage later decides by the
 * stored code.
 */
function note({ code, message, type, link }: Notice): void {
  const renderInfo =
    link && message ? { textI18nKey: message, link: { labelI18nKey: link[0], onClick: link[1] } } : undefined;
  sync().setSyncErrorInfo({ code, message, type, renderInfo });
}

/** The last failure that the user was told of: an outage is told once. */
let told: number | string | undefined;
/**
 * Called after a successful step. With `told` undefined, the next failure is shown even if it has
 * the same code as the last one.
 */
export function forgetOutage(): void {
  told = undefined;
}

/** A step has failed: the button says so from now on. */
export function handleSyncFail(failure: CloudFailure, size = 0, isManual = false): void {
  sync().syncStatus = SyncStatus.SYNC_FAIL;
  logStorage('error', 'The synchronisation has failed', failure, Number(failure.code) || -1);
  handleSyncErrorInfo(failure, size, isManual);
}

/** Tells what a failure means: once, unless the user has asked for the step. */
function handleSyncErrorInfo(failure: CloudFailure, size: number, isManual: boolean): void {
  const store = sync();
  // Transport failures share the code -1, so two of them in a row count as one outage whatever
  // their own codes were.
  const code = isTransportFailure(failure) ? -1 : Number(failure.code);
  // Returns before a notice is made: the dialog alone tells the user, and `told` stays as it was.
  if (code === HTTP_ERROR_CODE.PROJECT_NOT_EXIST) {
    void resetProjectStatus();
    store.showProjectDeleteDialog = true;
    return;
  }
  if (code === HTTP_ERROR_CODE.SPACE_FULL) {
    store.releaseSpaceSize = Number(failure.data?.exceedSize) || 0;
    // With a size of 120 and a totalSize of 100 this is true, with a size of 80 false. An absent
    // totalSize counts as 0.
    store.isProjectSizeExceed = size > (Number(failure.data?.totalSize) || 0);
  }
  const notice: Notice = { type: 'warning', ...(SERVICE_FAILURES[code] ?? { message: UNKNOWN }), code };
  note(notice);
  // Only the last code is kept: A, A, B, A is shown three times, the second A being silent.
  if (isManual || told !== code) show(notice);
  told = code;
}

/** Why a step doesn't begin. What the user has asked for is always answered; else it is told once. */
export function handleSyncBeforeErrorTips(status: SyncCheckStatus, isManual = true): void {
  const { OFFLINE, NOT_LOGIN, USER_INFO_ERROR } = SyncCheckStatus;
  if (status === OFFLINE) refuse({ code: CUSTOM_ERROR_CODE.OFFLINE, message: 'editor.v1_0.current_network_not' });
  else if (status === NOT_LOGIN) {
    // The login pages say it themselves, and so did the message that the login has expired.
    if (isManual || told === HTTP_ERROR_CODE.UTOKEN_INVALID) told = CUSTOM_ERROR_CODE.NOT_LOGIN;
    // With false here, only `told` decides. The line above has set it to this very code where the
    // message would be a repetition, so refuse still stores the notice but shows nothing.
    refuse(
      {
        code: CUSTOM_ERROR_CODE.NOT_LOGIN,
        message: 'editor.v1_0.please_log_using',
        link: ['editor.v1_0.log_in', logIn],
      },
      false,
    );
    if (isManual) logIn();
  } else if (status === USER_INFO_ERROR) {
    const [message, code] = ['editor.v1_0.no_permission_upload', HTTP_ERROR_CODE.NO_PERMISSION] as const;
    // Uses the code of the service's own refusal, so that handleSetToastMessage opens the same
    // account dialog for both.
    refuse({ code, message, link: ['editor.v1_0.view_detail', showAccountError] });
  } else if (isManual) {
    // Nothing stands in the way of a step here. An automatic call changes nothing, and one by the
    // user is told that the file is up to date.
    sync().syncStatus = SyncStatus.SYNC_SUCCESS;
    const notice: Notice = { code: -1, type: 'info', message: 'editor.v1_0.file_latest' };
    note(notice);
    show(notice);
  }

  function refuse(given: Omit<Notice, 'type'>, isRepeated = isManual): void {
    const notice: Notice = { type: 'warning', ...given };
    sync().syncStatus = SyncStatus.SYNC_FAIL;
    note(notice);
    if (isRepeated || told !== notice.code) show(notice);
    told = notice.code;
    logStorage('warn', notice.message, `${status} handleSyncBeforeErrorTips`, notice.code);
  }
}

/** Opens the dialog that belongs to the last failure. True when there is one: the user decides first. */
export function handleSetToastMessage(): boolean {
  const store = sync();
  // SPACE_FULL and the offline code, for example, belong to none of these branches: the answer is
  // false and the caller needn't wait for a decision.
  const { code } = store.syncError;
  if (code === HTTP_ERROR_CODE.NO_PERMISSION) store.showLoginAccountError = true;
  else if (code === HTTP_ERROR_CODE.VERSION_OUT_OF_DATE) store.showVersionUpdateDialog = true;
  else if (WITH_DIALOG.includes(code)) store.showUnknownErrorDialog = true;
  else return false;
  return true;
}
const WITH_DIALOG: number[] = [
  HTTP_ERROR_CODE.UNKNOWN_ERROR,
  HTTP_ERROR_CODE.DB_CONNECT_ERROR,
  HTTP_ERROR_CODE.DB_RUN_ERROR,
  HTTP_ERROR_CODE.PARAM_ERROR,
  HTTP_ERROR_CODE.UTOKEN_INVALID,
  HTTP_ERROR_CODE.PROJECT_SIZE_ERROR,
  HTTP_ERROR_CODE.REQUEST_FORMAT_ERROR,
];

/** Failures that go by themselves. */
export const isPassing = ({ code }: CloudFailure): boolean =>
  typeof code === 'string' || [10000, 10001, 10002, HTTP_ERROR_CODE.PROJECT_LOCKED].includes(code);
