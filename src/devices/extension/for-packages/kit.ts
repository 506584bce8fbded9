/*
 * Collects helpers, dialogs, resources and environment lookups of the page in one object for
 * packages. Plain functions are listed directly, while getters put off what should be created or
 * read at the time of use.
 */
import { memoize } from 'lodash-es';
import { createDiscreteApi } from 'naive-ui';
import { h } from 'vue';
import { gtmDeviceException } from '@/platform/analytics/device-events';
import { checkLogin } from '@/platform/check-login';
import { PrefixedStorage } from '@/platform/files/prefixed-storage';
import { commonResource } from '@/platform/resources';
import { getDomain, getKVXStorage, getLocalUToken } from '@/platform/services/environment';
import { getCacheUnit } from '@/platform/settings';
import { taskManager } from '@/platform/tasks/task-manager';
import { useNetwork } from '@/platform/use-network';
import { getUnitData } from '@/protocol/units';
import { translate } from '@/texts';
import { useKvxDialog, useKvxModal } from '@/ui';
import { ExtIndexDBWrapper } from '../../used-devices';
import catchModel from '../attachments/chuck.glb?url';
import rollerModel from '../attachments/roller.glb?url';

/**
 * Called without arguments, memoize keeps a single result, so modal and notification come from one
 * shared pair that is created at the first access.
 */
const standAlone = memoize(() => createDiscreteApi(['modal', 'notification']));

/** What a package would otherwise bring a second time. */
export const kit = {
  utils: {
    getKVXStorage,
    getLocalUToken,
    getDomain,
    gtmDeviceException,
    getCacheUnit,
    getUnitData,
    storage: PrefixedStorage,
    taskManager,
  },
  t: translate,
  formatMsg: translate,
  createElement: h,
  dialog: useKvxDialog,
  kvxDialog: useKvxDialog,
  kvxModal: useKvxModal,
  // As a getter this creates nothing while the module loads; a plain property would call
  // standAlone at import.
  get modal() {
    return standAlone().modal;
  },
  get notification() {
    return standAlone().notification;
  },
  /** Among them the devices that turn a round workpiece, as models in three dimensions. */
  commonResource: { ...commonResource, catchModel, rollerModel },
  useNetwork,
  // The wrapper takes no arguments, so whatever a package passes doesn't reach checkLogin.
  checkLogin: () => checkLogin(),
  get domain() {
    return getDomain();
  },
  /** The machines that were used, by instance id. */
  get indexedDBWrapper() {
    // The instance is asked for at each access and not held here.
    return ExtIndexDBWrapper.getInstance();
  },
};
