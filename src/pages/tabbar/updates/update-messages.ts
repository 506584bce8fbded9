/*
 * Answers the messages about updates by passing each to the store or service that does the work:
 * the settings store for the application, the auto-updater service for its progress, the models
 * store for models and the plug-in prompt for machine packages. A handler that returns a promise
 * lets its caller wait for the outcome. Failures end in a dialog only where the user has asked for
 * something.
 */
import { gtmSoftwareMenu } from '@/platform/analytics/application-events';
import type { MessageHandlers } from '@/platform/event-manager';
import { logger } from '@/platform/logger';
import type { UpdateOrigin } from '@/protocol/application-update';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { useTabsStore } from '../tabs/tabs-store';
import { useModalStore } from '../stores/modal-store';
import { useSettingsStore } from '../stores/settings-store';
import { autoUpdaterService } from './application/auto-updater-service';
import { useModelsStore } from './models/models-store';
import { downloadMissingPlugIns } from './plug-ins/plug-in-prompt';

/** Nobody is told the newest version who couldn't be asked for it. */
const tellFailure = async (error: unknown) => {
  logger.error('=> check for updates', error);
  await useModalStore().ask({
    title: 'setting.software_update',
    content: 'setting.check_update_fail',
    positiveText: 'common.msg.ok',
  });
};

export const updateMessages = (): MessageHandlers => ({
  async [COMMON_VIEW_EVENT.CheckSoftwareUpdate]({ data }) {
    const { needCheckRemind: considersReminder, forceInstallerMode } = data;
    const from = data.from as UpdateOrigin;
    gtmSoftwareMenu({ name: 'checkUpdate' });
    const options = { from, considersReminder, needShowLatest: true, forceInstallerMode };
    const check = useSettingsStore().checkSoftwareUpdate(options);
    // A check from any other origin shows no dialog here; its rejection goes on to the caller of
    // the handler.
    if (from === 'manualCheck') return check.catch(tellFailure);
    return check;
  },
  [COMMON_VIEW_EVENT.AutoUpdaterStatus]: ({ data }) => autoUpdaterService.follow(data),
  viewSoftwareUpdateResult: () => void autoUpdaterService.viewSoftwareUpdateResult().catch(tellFailure),
  /** A user who stays has nothing to do with the update any more. */
  async [COMMON_VIEW_EVENT.StartToDeleteViews]() {
    const ends = await useTabsStore().StartToDeleteViews();
    // Has to wait for the tabs store's answer, since only a falsy one means that the views stay.
    if (!ends) autoUpdaterService.isCheckQuit = false;
    return ends;
  },
  [COMMON_VIEW_EVENT.ModelsShouldUpdate]: ({ data }) => useModelsStore().offer(data.projectId),
  [COMMON_VIEW_EVENT.CheckModelUpdate]: () => useModelsStore().check(),
  // Settles with the user's answer, or with cancel (2) as soon as a later request takes the prompt
  // over.
  [COMMON_VIEW_EVENT.DownloadExt]: () => downloadMissingPlugIns(),
});
