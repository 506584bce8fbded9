/*
 * Joins the cloud synchronisation to the editor: its functions become the cloud service, its
 * components take their places in the editor, and messages about deleted projects are passed on to
 * it. Loading this module already starts the synchronisation, whether or not anybody uses the
 * exported object yet. The dialogs are loaded when they are first needed, while the status and the
 * queue window come with the module.
 */
import { defineAsyncComponent } from 'vue';
import type { Feature } from '@/project/feature';
import { projectSource } from '@/recovery/project-source';
import { FileType } from '@/protocol/view-events';
import CloudQueueModal from '../dialogs/cloud-queue-modal.vue';
import { firstUploadProject } from './first-upload';
import { cloudProjectDisasterRecovery, getCloudProjectDetail, noteOpened } from './open-cloud-project';
import { hasLatest } from './prepare-project';
import { closeProjectUploadToCloud, handleSaveProject, mySpaceDeleteCloudProject } from './save-project';
import SyncStatus from './sync-status.vue';
import { sendLastCover, share, startSynchronisation, tellNewerVersion } from './synchronise';

startSynchronisation();

/** Projects that lie in My Space, and come to lie there. */
export const synchronisation: Feature = {
  services: {
    cloud: {
      handleSaveProject,
      closeProjectUploadToCloud,
      firstUploadProject,
      getCloudProjectDetail,
      noteOpened,
      cloudProjectDisasterRecovery,
      sendLastCover,
      tellNewerVersion,
      share,
      // Has three answers: undefined for a project that isn't in the cloud, false also when the
      // check fails, and otherwise what the check found.
      hasLatest: async () => (projectSource().fileType === FileType.CLOUD ? hasLatest().catch(() => false) : undefined),
    },
  },
  editorParts: {
    afterSave: [SyncStatus],
    afterRedo: [CloudQueueModal],
    dialogs: [
      defineAsyncComponent(() => import('../dialogs/cloud-notices.vue')),
      defineAsyncComponent(() => import('../dialogs/project-name.vue')),
      defineAsyncComponent(() => import('../dialogs/upload-progress.vue')),
      defineAsyncComponent(() => import('../dialogs/space-full-modal.vue')),
    ],
  },
  messages: {
    // A message without an id is passed on as an empty object, so the handler can read its
    // argument in either case.
    CloudProjectDelete: ({ data }) => mySpaceDeleteCloudProject(data?.cloudProjectId ? data : {}),
    /** Its own broadcast comes back, too. */
    updateCloudProjectList: () => undefined,
  },
};
