/*
 * Keeps the user's parameter schemes in two lists, one read from a table on this computer and one
 * from the cloud service. A change goes to the table or the service first; then the list is read
 * again from there and sent to all views, so the lists are never edited in place. Local changes
 * also write the file copy through ProcessParamUtil. migrateFileData fills a new table from that
 * file once. Most failures end in a log entry and false or an empty list, but cloudSync and
 * importLocalParamScheme let theirs reach the caller.
 */
import { cloneDeep, pickBy } from 'lodash-es';
import { defineStore } from 'pinia';
import { ref, shallowRef } from 'vue';
import { gtmGetParameterList } from '@/platform/analytics/device-events';
import { exportFile } from '@/platform/files/export-file';
import { logger } from '@/platform/logger';
import { useNetwork } from '@/platform/use-network';
import { postMessageToAllView } from '@/platform/view-messages';
import { ALL_VIEW_EVENT } from '@/protocol/view-events';
import {
  batchDeleteCloudParamScheme,
  batchSyncCloudParamScheme,
  getCloudParamSchemeList,
  type CloudParamScheme,
} from '@/platform/services/parameter-schemes';
import { flawOf, type ParamScheme } from '@/protocol/param-scheme';
import { useUserStore } from '../stores/user-store';
import { useExtStore } from './ext-store';
import { ParamSchemeTable } from './param-scheme-table';
import { ProcessParamUtil } from './process-param-util';
import { sortIn } from './sort-in';

/** The newest first; those without a date follow, by id. */
const byDate = (a: ParamScheme, b: ParamScheme): number => {
  // With dates 2000 and 1000 the result is -1000, so the newer one comes first. A date of 0 counts
  // as none.
  if (a.createdAt && b.createdAt) return b.createdAt - a.createdAt;
  if (a.createdAt || b.createdAt) return a.createdAt ? -1 : 1;
  return a.id < b.id ? -1 : 1;
};

/**
 * The local id travels as associationId, as the cloud has an id of its own. Milliseconds become
 * whole seconds, 5999 giving 5, and a scheme without a date is sent without the field.
 */
const forCloud = (scheme: ParamScheme): CloudParamScheme =>
  ({
    name: scheme.name,
    deviceCreate: scheme.deviceCreate,
    processingMode: scheme.processingMode,
    processingType: scheme.processingType,
    associationDevice: scheme.associationDevice,
    data: scheme.data,
    devicePower: scheme.devicePower,
    associationId: scheme.id,
    ...(scheme.createdAt && { dateCreatedAt: Math.floor(scheme.createdAt / 1000) }),
  }) as CloudParamScheme;

/** The user's own sets of parameters, on this computer and in the cloud, for the whole application. */
export const useParamSchemeStore = defineStore('paramSchemeStore', () => {
  const table = new ParamSchemeTable();
  // Shallow: only a new array assigned to value is noticed, not a push into the old one.
  const localParamSchemeList = shallowRef<ParamScheme[]>([]);
  const cloudParamSchemeList = shallowRef<ParamScheme[]>([]);
  const paramSchemeModalVisible = ref(false);
  const { isOnline } = useNetwork();

  // Read anew at each call. It is empty as long as the extension store hasn't loaded its list.
  const allModels = () => useExtStore().extList.map(({ extId }) => extId);

  // ---- telling others

  const lists = () => cloneDeep({ localList: localParamSchemeList.value, cloudList: cloudParamSchemeList.value });

  const broadcast = () => postMessageToAllView({ action: ALL_VIEW_EVENT.NotifyUpdateParamSchemeList, value: lists() });

  /** Elements that use these have their values as their own from now on. */
  const tellGone = (ids: string[]) =>
    postMessageToAllView({ action: ALL_VIEW_EVENT.NotifySetMaterialTypeCustomize, value: ids });

  // Counts what the lists hold now, so it belongs after they have been read again.
  const reportCounts = () =>
    gtmGetParameterList({ local: localParamSchemeList.value.length, cloud: cloudParamSchemeList.value.length });

  // ---- loading

  async function getLocalParamScheme(): Promise<void> {
    try {
      localParamSchemeList.value = (await table.getAllSchemes()).sort(byDate);
    } catch (error) {
      logger.error('=> getLocalParamScheme', error);
      localParamSchemeList.value = [];
    }
  }

  async function readCloudParamSchemes(): Promise<ParamScheme[]> {
    // Signed out, offline and a failed request all give an empty list, so an empty list doesn't
    // prove that the cloud holds nothing.
    if (!useUserStore().uToken || !isOnline.value) return [];
    try {
      return ((await getCloudParamSchemeList()).list ?? []) as ParamScheme[];
    } catch (error) {
      logger.error('=> getCloudParamScheme', error);
      return [];
    }
  }

  async function getCloudParamScheme(): Promise<void> {
    const user = useUserStore();
    // The token as it is before the request; user.uToken below is the one after it. If they
    // differ, the late answer is dropped.
    const { uToken } = user;
    const list = await readCloudParamSchemes();
    // Whoever has signed in meanwhile asks for their own.
    if (uToken === user.uToken) cloudParamSchemeList.value = list;
  }

  /** After every change of the table. */
  async function followTable(): Promise<void> {
    // Has to come first: the file and the broadcast both take their content from the list that
    // this fills.
    await getLocalParamScheme();
    await ProcessParamUtil.setProcessParam(localParamSchemeList.value);
    await broadcast();
  }

  /** True when it has happened; a failure leaves everything as it was. */
  async function attempt(name: string, change: () => Promise<unknown>): Promise<boolean> {
    try {
      await change();
      return true;
    } catch (error) {
      logger.error(`=> ${name}`, error);
      return false;
    }
  }

  // ---- schemes on this computer

  const deleteLocalParamScheme = (ids: string[]) =>
    attempt('deleteLocalParamScheme', async () => {
      // Views hear of the ids only after the table has let them go and the new list is out.
      await table.batchRemoveSchemes(ids);
      await followTable();
      await tellGone(ids);
      reportCounts();
    });

  const change = (name: string, id: string, changes: Partial<ParamScheme>) =>
    attempt(name, async () => {
      // Taken from the table rather than the list, so that the change builds on what is stored. An
      // unknown id throws, which attempt turns into false.
      const scheme = await table.getScheme(id);
      if (!scheme) throw new Error(`There is no scheme ${id}.`);
      // updateAt stands last, so no change can override it. An import uses it to tell which
      // version is newer.
      await table.batchUpdateSchemes([{ ...scheme, ...changes, updateAt: Date.now() }]);
      await followTable();
    });

  // Picks the fields one by one, so anything else that a file or the cloud adds stays out of the
  // table. A scheme with id cloud and associationId a is stored as a, which lets a cloud copy meet
  // its original. One without devices gets all installed models.
  const toLocal = (scheme: ParamScheme): ParamScheme => {
    const { name, processingMode, processingType, deviceCreate, data, devicePower, associationDevice } = scheme;
    const { createdAt, updateAt } = scheme;
    return {
      // Another computer knows by them which version is newer.
      ...pickBy({ createdAt, updateAt }, Number.isFinite),
      id: scheme.associationId || scheme.id,
      name,
      processingMode,
      processingType,
      deviceCreate,
      data,
      devicePower,
      associationDevice: associationDevice?.length ? associationDevice : allModels(),
    };
  };

  /** Schemes of a file, or those that a project saves. */
  async function importLocalParamScheme(schemes: ParamScheme[]): Promise<{ taken: number; leftOut: number }> {
    // A flawed scheme is logged and dropped here, so it isn't counted in leftOut, which covers
    // only the sound ones that sortIn turned away.
    const sound = schemes.filter(scheme => {
      const flaw = flawOf(scheme);
      if (flaw) logger.warn('=> scheme', flaw);
      return !flaw;
    });
    const { added, replaced, leftOut } = sortIn(sound.map(toLocal), await table.getAllSchemes());
    if (added.length > 0) await table.batchAddSchemes(added);
    if (replaced.length > 0) await table.batchUpdateSchemes(replaced);
    // Runs even when nothing was taken, so the views get the lists after each import.
    await followTable();
    reportCounts();
    return { taken: added.length + replaced.length, leftOut };
  }

  /**
   * Schemes of earlier versions lie only in the file, and so do those of a computer whose database didn't come along.
   * Later on the file is a copy, which may be older than the table.
   */
  async function migrateFileData(): Promise<void> {
    await attempt('migrateFileData', async () => {
      // Once noted, the file is never read here again; otherwise schemes deleted since then could
      // return from an outdated copy.
      if (await table.isFilled()) return;
      // A table that holds schemes but lacks the note keeps them: the file is skipped and only the
      // note is added.
      const isNew = (await table.getAllSchemes()).length === 0;
      const schemes = isNew ? await ProcessParamUtil.getProcessParam() : [];
      const complete = schemes
        .filter(({ id }) => id)
        .map(scheme => (scheme.associationDevice?.length ? scheme : { ...scheme, associationDevice: allModels() }));
      // Two of one id: the later one counts.
      const unique = [...new Map(complete.map(scheme => [scheme.id, scheme])).values()];
      if (unique.length > 0) await table.batchAddSchemes(unique);
      // Comes last, so that a failure while adding leaves no note and the next call tries again.
      await table.noteFilled();
    });
  }

  // ---- schemes in the cloud

  async function cloudSync(schemes: ParamScheme[]): Promise<void> {
    // Doesn't use attempt, because the caller needs the error itself, for instance its code when
    // there is no more room.
    try {
      await batchSyncCloudParamScheme(schemes.map(forCloud));
    } catch (error) {
      logger.error('=> cloudSync', error);
      throw error;
    }
    await getCloudParamScheme();
    await broadcast();
    reportCounts();
  }

  const deleteCloudParamScheme = (associationIds: string[]) =>
    attempt('deleteCloudParamScheme', async () => {
      // Collected before the deletion, since the list read afterwards no longer has them. The
      // service deletes by associationId, but views are told the cloud's own ids.
      const gone = cloudParamSchemeList.value.filter(({ associationId }) =>
        associationIds.includes(associationId ?? ''),
      );
      await batchDeleteCloudParamScheme(associationIds);
      await getCloudParamScheme();
      await tellGone(gone.map(({ id }) => id));
      await broadcast();
      reportCounts();
    });

  // Takes a function instead of a list, so that an export uses the list as it is then and not as
  // it was when the store was created.
  const exportSchemes = (list: () => ParamScheme[]) => (ids: string[]) =>
    exportFile(async () => {
      await ProcessParamUtil.exportProcessParamFile(list().filter(({ id }) => ids.includes(id)));
      reportCounts();
    });

  return {
    localParamSchemeList,
    cloudParamSchemeList,
    paramSchemeModalVisible,
    getLocalParamScheme,
    getCloudParamScheme,
    importLocalParamScheme,
    migrateFileData,
    cloudSync,
    deleteLocalParamScheme,
    deleteCloudParamScheme,
    exportLocalParamScheme: exportSchemes(() => localParamSchemeList.value),
    exportCloudParamScheme: exportSchemes(() => cloudParamSchemeList.value),
    reNameParamScheme: (id: string, name: string) => change('reNameParamScheme', id, { name }),
    associationDevice: (id: string, models: string[]) => change('associationDevice', id, { associationDevice: models }),
    // Only tells the views; the list itself stays as it is.
    removeProjectCloudParamScheme: () => tellGone(cloudParamSchemeList.value.map(({ id }) => id)),
    setParamSchemeModalVisible: (visible: boolean) => void (paramSchemeModalVisible.value = visible),
    /** Both lists, as they are now. */
    async reload() {
      // The two don't depend on each other and each deals with its own failed read, so one that
      // fails doesn't keep the other from being returned.
      await Promise.all([getLocalParamScheme(), getCloudParamScheme()]);
      return lists();
    },
  };
});
