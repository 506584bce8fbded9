/*
 * Holds the user's parameter schemes as this page knows them and passes changes on by message.
 * Lists arrive through `getCommonParamSchemeList`, and `updateParamSchemeList` merges the local
 * and cloud ones into the list that is shown. Saving and deleting only send a request, so the
 * lists change once they are fetched again, as `importParamScheme` does at its end. Failed
 * requests are logged and come back as false instead of being thrown.
 */
import { cloneDeep } from 'lodash-es';
import { defineStore } from 'pinia';
import { ref, shallowRef } from 'vue';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { postMessageToMain } from '@/platform/view-messages';
import { lastChangeOf, MAX_PARAMS_NUM, type ParamScheme } from '@/protocol/param-scheme';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { neighbours } from '../neighbours';

const GARMENT_PRINTER = 'KM410';

/**
 * What makes two schemes equal for an import; their ids and times of change don't count.
 */
const contentOf = ({ name, processingType, data }: ParamScheme) => JSON.stringify([name, processingType, data]);

/** The user's own sets of processing parameters. The tab bar's page keeps them. */
export const useProcessingParamStore = defineStore('processingParamStore', () => {
  const paramSchemeList = shallowRef<ParamScheme[]>([]);
  const localParamSchemeList = shallowRef<ParamScheme[]>([]);
  const cloudParamSchemeList = shallowRef<ParamScheme[]>([]);

  function updateParamSchemeList(lists: { localList?: ParamScheme[]; cloudList?: ParamScheme[] }): void {
    const { localList = [], cloudList = [] } = lists;
    localParamSchemeList.value = localList;
    cloudParamSchemeList.value = cloudList;
    const localIds = new Set(localList.map(({ id }) => id));
    // A cloud scheme whose `associationId` is the id of a local one is left out, so the pair shows
    // once, as the local one. Local [a] and cloud [x→a, y] give [y, a].
    const others = cloudList.filter(({ associationId }) => !localIds.has(associationId ?? ''));
    paramSchemeList.value = [...others, ...localList];
  }

  /** Whether the lists have come. */
  async function getCommonParamSchemeList(): Promise<boolean> {
    try {
      const lists = await postMessageToMain(COMMON_VIEW_EVENT.UpdateParamSchemeList);
      // An empty answer leaves the present lists alone.
      if (lists) updateParamSchemeList(lists);
      return Boolean(lists);
    } catch (error) {
      logger.error('=> parameter schemes', error);
      return false;
    }
  }

  // Failure is exactly `false`. Other answers, `undefined` among them, are passed through, so
  // callers must compare with `=== false`.
  async function ask(event: 'SaveLocalParamScheme' | 'DeleteParamScheme', data: any): Promise<any> {
    try {
      return await postMessageToMain(event, data);
    } catch (error) {
      logger.error('=> parameter schemes', event, error);
      return false;
    }
  }
  const saveLocalParamScheme = (schemes: ParamScheme[]): Promise<any> =>
    ask(COMMON_VIEW_EVENT.SaveLocalParamScheme, cloneDeep(schemes));

  /** A document's newer schemes take the place of the user's own of the same id, and the user is told which. */
  async function importParamScheme(schemes: unknown): Promise<void> {
    if (!Array.isArray(schemes) || !schemes.length) return;
    // A project may open before the lists are there, and nothing of the user's may be lost to an older one.
    if (!(await getCommonParamSchemeList())) return;
    // Taken before saving, because it later tells replaced schemes from new ones.
    const byId = new Map(localParamSchemeList.value.map(scheme => [scheme.id, scheme]));
    const taken = (schemes as (ParamScheme | null)[]).filter(scheme => {
      if (!scheme?.id) return false;
      const local = byId.get(scheme.id);
      // Equal content needs no replacing, even if the document's scheme has the later date.
      if (local && contentOf(local) === contentOf(scheme)) return false;
      // Unknown ids are taken. For known ones the document must be strictly newer; at equal times
      // the user's own stays.
      return !local || lastChangeOf(local) < lastChangeOf(scheme);
    }) as ParamScheme[];
    if (!taken.length) return;
    if ((await saveLocalParamScheme(taken)) === false) return;
    // Names only those that replaced something; schemes that are merely new are added without a
    // message.
    const names = taken.filter(({ id }) => byId.has(id)).map(({ name, id }) => name ?? id);
    if (names.length)
      useMessageStore().pushMessage({
        key: 'replacedParamSchemes',
        type: 'warning',
        contentI18nKey: 'editor.project.schemes_replaced',
        contentI18nArgs: { names: names.join(', ') },
        options: { duration: 8000, keepAliveOnHover: true },
      });
    // Saving changed nothing in this store, so the lists are fetched again to show the result.
    await getCommonParamSchemeList();
  }

  return {
    importVisible: ref(false),
    modalVisible: ref(false),
    isExpandPanel: ref(true),
    localProcessingData: shallowRef<unknown[]>([]),
    filterParamSchemeList: shallowRef<ParamScheme[]>([]),
    paramSchemeList,
    localParamSchemeList,
    cloudParamSchemeList,
    updateParamSchemeList,
    getCommonParamSchemeList,
    saveLocalParamScheme,
    importParamScheme,
    deleteProcessingParam: (request: { id: string; isCloud?: boolean }): Promise<any> =>
      ask(COMMON_VIEW_EVENT.DeleteParamScheme, request),
    // Moves the scheme to the front of the merged list only; the order lasts until the lists are
    // next updated. An unknown id changes nothing.
    updateParamSchemeListSort(id: string): void {
      const first = paramSchemeList.value.find(scheme => scheme.id === id);
      if (first) paramSchemeList.value = [first, ...paramSchemeList.value.filter(scheme => scheme !== first)];
    },
    // Counts local schemes of this type alone, so cloud schemes don't use up the limit.
    currentProcessingTypeIsLimit: (type: string): boolean =>
      localParamSchemeList.value.filter(({ processingType }) => processingType === type).length >= MAX_PARAMS_NUM,
    // The connected device decides which setter gets the value. Without a data source or that
    // setter, nothing happens.
    setMaterialTypeCustomizeByDevice(value: unknown): void {
      const { dataSource, ext } = neighbours.device;
      if (ext?.deviceInfo?.productID === GARMENT_PRINTER) dataSource?.setParamTemplateCustomize?.(value);
      else dataSource?.setMaterialTypeCustomize?.(value);
    },
  };
});

/**
 * Takes the data from the stored scheme and not from the caller, so a scheme edited since then
 * brings its present values.
 */
function getMaterialTypeData(type: string): { type: string; data: any } | undefined {
  const scheme = useProcessingParamStore().paramSchemeList.find(({ id }) => id === type);
  return scheme && { type, data: scheme.data };
}

/** A scheme that was deleted meanwhile counts as own values. */
export const handleValidateMaterialType = ({ type, data }: { type: string; data: any }): { type: string; data: any } =>
  getMaterialTypeData(type) ?? { type: 'customize', data };
