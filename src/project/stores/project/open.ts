/*
 * Reads a project from a file, an address or the recovery copy and brings it into the tab.
 * projectRender leads the way: it reads the document, checks it, may refuse it, and then shows it,
 * canvases first and machine data second. All steps share the refs of the given project state as
 * well as ProjectManager and QCanvasManager, so their order matters. Texts whose fonts are lost
 * can become outlines, which are placed only after the canvases stand. At the end the live state
 * is noted as unchanged.
 */
import { nextTick } from 'vue';
import { checkAndPreprocessDisplays } from '@/canvas/formats/migrate-canvases';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { ascending } from '@/canvas/grouping';
import type { ElementRecord } from '@/canvas/model/record';
import { TextGlyphs } from '@/canvas/model/text/text-glyphs';
import {
  convertTextToPaths,
  LossFontProcessMode,
  preloadTextGlyphsForCanvas,
  replaceTextLossFonts,
  type LostText,
} from '@/fonts';
import {
  AppUpdateRequired,
  CancelOpenFile,
  compareVersion,
  DISPLAY_TYPE,
  fileHelper,
  FileType,
  getServiceSettings,
  gtmImportProject,
  KVX_PROJECT_EXT,
  logger,
  PROJECT_STATUS,
  RecentProjectsManager,
  useMessageStore,
  version as applicationVersion,
} from '@/platform';
import { CacheProjectManager } from '@/recovery/cache-project-manager';
import { useCloudStorageActionStore } from '@/recovery/change-recorder';
import { CloudFileParser } from '@/recovery/cloud-file-parser';
import { useProcessParamsStorage } from '@/recovery/process-params-storage';
import { useProjectStorage } from '@/recovery/project-storage';
import { useCloudSyncQueueStore } from '@/recovery/sync-queue-store';
import { QCanvasManager } from '../../canvases/registry';
import { toFileName } from '../../document/base-project-manager';
import { checkCanvases } from '../../document/check-canvases';
import { MOST_CANVASES, type DeviceBlock, type ProjectDocument } from '../../document/project-document';
import { ProjectManager } from '../../document/project-manager';
import { fontManager } from '../../fonts';
import { neighbours, type UsedDevice } from '../../neighbours';
import { updateProjectStatus } from '../../project-status';
import { useCacheStore } from '../cache-store';
import { useDisplayStore } from '../display-store';
import { useEditorStore } from '../editor-store';
import { useFontStore } from '../font-store';
import { useProcessingParamStore } from '../processing-param-store';
import { useProjectStore } from '../project-store';
import { buildDocument, visibleCanvases } from './document';
import { fetchFile } from './fetch-file';
import type { ProjectState } from './state';

/**
 * file may hold the content itself or an address. readDocument prefers it and falls back to path
 * when it is empty.
 */
export interface OpenedFile {
  name: string;
  path: string;
  file?: string | File;
  cloudProjectId?: string;
  fileOssId?: string;
}

/**
 * type decides how the document is read, and later whether the recovery copy, the recent projects
 * and the path are updated.
 */
export interface RenderRequest {
  source?: string;
  type: FileType;
  openedFile: OpenedFile;
  projectId: string;
}

type PathsOfText = ReturnType<typeof convertTextToPaths>;

/** Kinds that only the maker's web program has. */
const UNSUPPORTED = ['COMPONENT', 'REGULAR_POLYGON', 'STAR'];

/**
 * One matching element on one canvas is enough. A canvas without displays counts as empty, and an
 * element without a type is compared as an empty text.
 */
export const hasElementOf = (canvases: readonly CanvasRecord[], types: readonly string[]): boolean =>
  canvases.some(({ displays = [] }) => displays.some(({ type }) => types.includes(type ?? '')));

/**
 * Being a CancelOpenFile, it makes projectRender skip the error state and the failure report,
 * though the error is still thrown on.
 */
const refusal = (reason: string) => Object.assign(new CancelOpenFile(), { message: reason });

const { projectNameDefaultSuffix: RECOVERED } = CacheProjectManager;
/** Three bytes a character still fit. */
const LONGEST_NAME = 80;

/** Whatever the project was called, it comes back: under a name that every system takes, and marked once. */
function toRecoveredName(stored: string, isMarked: boolean): string {
  // For example, a/b:c becomes a_b_c; control characters are replaced in the same way.
  const name = stored.replaceAll(/[\\/:*?"<>|\p{Cc}]/gu, '_');
  // Markers at the end go before the cut and one is added after it, so a project recovered twice
  // carries one marker and a long name can't push it out. Spreading the text counts whole code
  // points, so no character outside the basic plane is split in half.
  const short = [...name.replace(new RegExp(`(${RECOVERED})+$`), '')].slice(0, LONGEST_NAME).join('');
  return isMarked ? `${short}${RECOVERED}` : (toFileName(name) ?? 'Untitled');
}

/** Reading a project into a fresh tab. */
export const openActions = (state: ProjectState) => {
  const { path, status, isProjectFileError, projectLoading, projectID } = state;

  // ---- where the document comes from

  async function readRecovered(projectId: string): Promise<ProjectDocument | undefined> {
    // Without records the result is undefined, which projectRender treats as a missing document,
    // not as an exception.
    const records = await useProjectStorage().handleGetRecoveryProjectData();
    if (!records) return undefined;
    const { extraChannelsMap } = useCloudStorageActionStore();
    // The records take on the id of this tab before they are assembled.
    const project = { ...records.project, id: projectId };
    const { parseData } = await CloudFileParser.assemble(
      { ...records, project },
      { setToExtraChannelsMap: (id, reference) => extraChannelsMap.set(id, reference) },
    );
    // The history of the file goes on.
    ProjectManager.latestJson = parseData as ProjectDocument;
    // A project with a cloud id keeps its name unmarked and is tied to the sync queue again; one
    // without it gets the recovery marker.
    const { cloudProjectId, name } = records.project;
    if (cloudProjectId) useCloudSyncQueueStore().setCloudProjectId(cloudProjectId as string);
    await useProjectStore().projectUpdateName(toRecoveredName(String(name || 'Untitled'), !cloudProjectId), false);
    return CloudFileParser.convertKVXDataToMap(parseData as ProjectDocument);
  }

  async function readDocument({ type, openedFile, projectId }: RenderRequest): Promise<ProjectDocument | undefined> {
    if (type === FileType.CACHE) return readRecovered(projectId);
    const { file, name, path: given } = openedFile;
    const source = file || given;
    // Both conditions are needed: a File is parsed directly even when the type stands for an
    // address, and only a text is fetched.
    const isAddress = [FileType.OSS, FileType.LOCAL_URL, FileType.OLD_CLOUD].includes(type as never);
    return ProjectManager.parse(isAddress && typeof source === 'string' ? await fetchFile(source, name) : source);
  }

  // Runs before anything is drawn. Each refusal first raises the flag of its own dialog and then
  // throws, so the first rule that fails is the one the user is told about.
  function refuseForeign({ canvas = [], minRequiredVersion }: ProjectDocument): void {
    // Only an older program is refused: an equal version passes, and so does a document that names
    // no minimum.
    if (minRequiredVersion && compareVersion(applicationVersion, minRequiredVersion) === -1) {
      state.requireUpdateVisible.value = true;
      throw new AppUpdateRequired();
    }
    // Exactly MOST_CANVASES is still accepted.
    if (canvas.length > MOST_CANVASES) {
      state.showMaxCanvasModal.value = true;
      throw refusal('MAX_CANVAS_LIMIT_EXCEEDED');
    }
    if (hasElementOf(canvas, UNSUPPORTED)) {
      state.showUnsupportedDisplayModal.value = true;
      throw refusal('UNSUPPORTED_DISPLAY_TYPE');
    }
  }

  // ---- canvases

  async function replaceLostFonts(canvas: CanvasRecord[], lost: LostText[], canBecomePaths: boolean) {
    // A set, so a font used by ten texts is listed once.
    const names = new Set(lost.map(({ fontAttrs }) => fontAttrs.fontFamily));
    // If the texts can't become outlines there is nothing to choose, and the fonts are replaced
    // without a question.
    const answer = canBecomePaths
      ? await useFontStore().openLossFontsModal({ useLegacy: false, lossFonts: names })
      : LossFontProcessMode.REPLACE_FONT;
    // The outlines are only computed here; placeOutlines puts them on the canvas later. Any other
    // answer falls through to replacing the fonts.
    if (answer === LossFontProcessMode.TO_PATHS) return convertTextToPaths(lost, canvas, TextGlyphs, false);
    replaceTextLossFonts(lost, fontManager());
    if (!canBecomePaths) useCloudStorageActionStore().replaceToDefaultFont = true;
    return [];
  }

  async function projectParseCanvas(request: {
    canvas: CanvasRecord[];
    version: string;
    canvasId: string;
  }): Promise<{ convertTextToPathsResults: PathsOfText }> {
    const { canvas, version, canvasId } = request;
    // Set before the steps below, so that they already find the new canvas id as the current one.
    QCanvasManager.id = canvasId;
    const found = checkAndPreprocessDisplays(canvas, fontManager(), TextGlyphs, DISPLAY_TYPE, version);
    const lost = found.lossFontTextInfos as LostText[];
    const convertTextToPathsResults = lost.length ? await replaceLostFonts(canvas, lost, found.supportTextToPath) : [];
    // Comes after the fonts are replaced and before rendering, so glyphs are loaded for the fonts
    // the records name by now.
    await preloadTextGlyphsForCanvas(canvas, fontManager());
    if (version?.includes('beta') && found.hasBetaText)
      useMessageStore().pushMessage({
        type: 'warning',
        options: { duration: 5000, keepAliveOnHover: true },
        render: {
          textI18nKey: 'canvas.message.text_version_not_match',
          link: { labelI18nKey: 'canvas.message.learn_more', href: getServiceSettings().site?.support },
        },
      });
    const editor = useEditorStore();
    await editor.renderCanvas({ canvas, canvasId });
    neighbours.batchTemplate.setImportBatchData?.(canvas);
    // The fonts have already been replaced at this point; this only tells the user which ones were
    // lost.
    if (lost.length && !found.supportTextToPath)
      useFontStore().updateLossFontsVisible({ visible: true, lossFonts: found.lossFonts, useLegacy: true });
    const stored = canvas[0]?.extendInfo?.gridOptions as { color?: 'normal'; isShow?: boolean } | undefined;
    // The editor's own grid setting goes before the file's. The stored colour is used only if the
    // editor has no gridOptions at all; with a hidden grid in the editor neither branch runs.
    if (stored && editor.gridOptions?.isShow) editor.updateGridColor(editor.gridOptions.color);
    else if (stored?.isShow && stored.color && !editor.gridOptions) editor.updateGridColor(stored.color);
    return { convertTextToPathsResults };
  }

  /** The outlines take the place of their text, in its group and between what lies above and below it. */
  function placeOutlines(results: PathsOfText): void {
    for (const { canvasId, paths, text } of results) {
      const canvas = QCanvasManager.getCanvas(canvasId);
      // With no outlines the text is left as it is, rather than removed with nothing in its place.
      if (!canvas || !paths.length) continue;
      let running = 'g-temp';
      // A path without a group joins the last group seen. Tags of none, g-a, none become g-temp,
      // g-a, g-a, and running ends as g-a.
      for (const record of paths as ElementRecord[]) {
        if (record.groupTag?.startsWith('g-')) running = record.groupTag as string;
        else record.groupTag = running;
      }
      canvas.removeElements([text.id as string], false, false);
      // Without this the text would still be listed among the unreadable records beside its own
      // outlines.
      canvas.unreadableRecords = canvas.unreadableRecords.filter(({ id }) => id !== text.id);
      // A new group tag is asked for only if no path brought a real one; g-temp is just a
      // placeholder.
      canvas.importDisplayJSON(paths as ElementRecord[], {
        ...{ needRecord: false, autoSelected: false, ignoreUpdateZOrder: true },
        createNewGroupTag: running === 'g-temp',
        groupTags: [running],
      });
      if (!canvas.groupMap[running] && running !== 'g-temp') canvas.addGroupMapItem(running);
    }
    // Only now: until here the others have to stand where the file says.
    for (const id of new Set(results.map(({ canvasId }) => canvasId))) {
      const canvas = QCanvasManager.getCanvas(id);
      canvas?.renumber(canvas.getInteractiveElements().sort(ascending));
    }
  }

  // ---- the machine

  function lastUsed(extId: string): UsedDevice | undefined {
    // The part of the key before the colon is compared: ab:12 belongs to ab. Devices without an
    // snCode are left out.
    const known = Object.entries(neighbours.device.usedDevices ?? {})
      .filter(([key, { snCode }]) => key.split(':')[0] === extId && snCode)
      .map(([, device]) => device);
    // The times are texts of equal length.
    return known.sort((one, other) => (other.updateTime ?? '').localeCompare(one.updateTime ?? ''))[0];
  }

  // Loads the machine and hands it the project's data in a fixed order: the current instance, the
  // custom data, the opened data, the schemes, then the materials. Errors are logged and not
  // thrown, so the canvases stay open when the machine fails.
  async function projectParseExt(request: {
    extId: string;
    power?: number | number[];
    device: DeviceBlock;
    canvas: CanvasRecord[];
    type: FileType;
  }): Promise<void> {
    const { extId, power, device, canvas, type } = request;
    const schemes = device.materialTypeList ?? [];
    const materials = device.materialList ?? [];
    try {
      const known = lastUsed(extId);
      // The file's power replaces the remembered one. A power of 0 or none leaves the remembered
      // record untouched.
      const record = known ? { ...known, ...(power && { power }) } : { power };
      // An empty extId loads nothing, but the project's materials are still imported below.
      const ext = extId ? await neighbours.device.loadExt?.(extId, record) : undefined;
      neighbours.materials.importProjectMaterial?.(materials);
      // Without its machine, the project keeps what it has of it.
      if (!ext) return;
      await neighbours.device.updateCurrentInstanceId?.(ext, undefined, undefined, false);
      ext.setCustomProjectData?.(device.customProjectData ?? {});
      const stored: unknown = device.data ?? {};
      const opened = (await ext.handleProjectOpened?.(stored)) as { projectData?: object } | undefined;
      // Counts the entries of a Map or the keys of an object; null and undefined count as 0.
      const sizeOf = (value: unknown) => (value instanceof Map ? value.size : Object.keys(value ?? {}).length);
      // The first source that isn't empty is used: what the machine returned, then the stored
      // data, then smbData. If the machine returns {} and the stored data has two keys, the stored
      // data stays.
      let data: unknown = sizeOf(opened?.projectData) ? opened!.projectData : stored;
      if (!sizeOf(data)) data = device.smbData;
      const parameters = useProcessingParamStore();
      // Stands before the early return, so the schemes arrive even without processing data, and
      // before paramSchemeList is read for setProjectData.
      await parameters.importParamScheme(schemes);
      if (!sizeOf(data)) return;
      const { dataSource } = neighbours.device;
      dataSource?.setProjectData?.(data, canvas, parameters.paramSchemeList, ext);
      // The recommendations of the new machine's materials, which are still on their way.
      await neighbours.materials.updateLocalMaterial?.();
      // Read after the wait above, so the update has finished before the list is taken.
      const { materialList = [], transformParams } = neighbours.materials;
      dataSource?.batchUpdateOfficialMaterial?.(materialList, materials, transformParams);
      dataSource?.batchUpdateCustomProcessData?.(schemes);
      await useProcessParamsStorage().handleInitProcessParams(canvas.map(({ id }) => id));
      if (type === FileType.LOCAL || type === FileType.OLD_CLOUD)
        await useProjectStorage().handleUpdateProjectMaterial(
          { materialList: materials, materialTypeList: schemes },
          false,
        );
    } catch (error) {
      logger.error('=> load project ext', error);
    }
  }

  // ---- the whole way

  async function noteOpened(request: RenderRequest, document: ProjectDocument): Promise<void> {
    // Other kinds of opening leave the list of recent projects alone.
    if (request.type !== FileType.LOCAL) return;
    const { projectName } = useProjectStore();
    try {
      // An unreadable size is noted as 0 and doesn't keep the project off the list.
      const fileSize = await fileHelper?.getFileSize(path.value, true).catch(() => 0);
      const recent = {
        name: projectName,
        path: path.value,
        thumbnail: document.cover,
        fileSize,
        extID: document.extId,
      };
      await RecentProjectsManager.getInstance().upsertProjectWithLimit(recent, false);
    } catch (error) {
      logger.warn('=> recent projects', error);
    }
  }

  /** After a crash the project's copy is all there is: it gets what else the file holds beside its canvases. */
  async function completeCopy({ created, canvas }: ProjectDocument): Promise<void> {
    // keptMembers and meta are read from ProjectManager, so keep has to have run for this
    // document.
    const extendInfo = { created, others: ProjectManager.keptMembers };
    const changes = { id: projectID.value, meta: ProjectManager.meta ?? [], extendInfo };
    await useProjectStorage().handleUpdateProject(changes, false);
    await useProjectStorage().handleUpdateDevice(false);
    await useProcessParamsStorage().handleInitProcessParams(canvas.map(({ id }) => id));
  }

  async function show(request: RenderRequest, document: ProjectDocument): Promise<void> {
    const { type, openedFile, source } = request;
    const { canvas, version = '0.0.0.0' } = document;
    const device = document.device ?? ({} as DeviceBlock);
    // The canvas named by the document is used if it exists, else the first. With canvases a and
    // b, a canvasId of b gives b and one of x gives a; an empty list gives undefined and fails
    // below.
    const first = canvas?.find(({ id }) => id === document.canvasId)?.id ?? canvas?.[0]?.id;
    if (!Array.isArray(canvas) || !first) throw new Error(`open file is empty. [${openedFile.name}]`);
    ProjectManager.keep(document);
    // If a listed machine has the document's id among its aliases, that machine's own id is used
    // from here on.
    const alias = neighbours.device.extList?.find(entry => entry.alias?.includes(document.extId));
    const extId = alias?.extId ?? document.extId;
    // A missing power is shown as 0, while projectParseExt gets the unchanged value and can so
    // fall back on the remembered one.
    state.projectPower.value = device.power ?? 0;
    const { convertTextToPathsResults } = await projectParseCanvas({ canvas, version, canvasId: first });
    // A recovered project comes from that copy, so it isn't written back.
    if (type !== FileType.CACHE) await completeCopy(document);
    await projectParseExt({ extId, power: device.power, device, canvas, type });
    await nextTick();
    await useEditorStore().editorChangeCanvas(first, false, false);
    // Waits until the canvases are rendered and the first one is chosen, because it looks up live
    // canvases by id and skips those it can't find.
    placeOutlines(convertTextToPathsResults);
    // Follows the outlines, which are imported with needRecord false, so the initial history is
    // set with them in place.
    QCanvasManager.updateInitHistoryLogAll();
    if (source)
      gtmImportProject({
        ...{ source, canvasNum: canvas.length, result: 'success' },
        canvasInfo: canvas.map(({ displays }) => ({ displayNum: displays.length })),
      });
  }

  /** Only texts have to wait until all fonts of the computer are known. */
  async function listFonts(): Promise<void> {
    const panel = useDisplayStore();
    // A failure is logged and the opening goes on with whatever fonts are known.
    if (!panel.fontLoaded) await panel.listDisplayFonts().catch(error => logger.error('=> fonts', error));
  }

  async function projectRender(request: RenderRequest): Promise<void> {
    const { type, openedFile, projectId, source } = request;
    const store = useProjectStore();
    const isRecovery = type === FileType.CACHE;
    projectLoading.value = true;
    isProjectFileError.value = false;
    try {
      // Id and type are set before reading, so the steps that follow already work with the new
      // project's values.
      store.setProjectId(projectId);
      store.setFileType(type);
      const given = await readDocument(request);
      // No document ends the opening without an exception. A recovery that found no records has
      // nothing left to bring back, so its cache is cleared.
      if (!given) {
        logger.error('=> project render: no document', openedFile.name);
        isProjectFileError.value = true;
        status.value = PROJECT_STATUS.OPEN_ERROR;
        if (isRecovery) await useCacheStore().clearProjectCache();
        return;
      }
      const document = checkCanvases(given);
      refuseForeign(document);
      if (!isRecovery && type !== FileType.CLOUD) {
        // The pattern needs ://, so a drive letter such as C:\ isn't taken for an address. For an
        // address or an empty path the name is stored instead, with the project extension added if
        // it lacks it.
        const isAddress = /^[a-z]+:\/\//i.test(openedFile.path);
        const name = openedFile.name.endsWith(KVX_PROJECT_EXT) ? openedFile.name : openedFile.name + KVX_PROJECT_EXT;
        path.value = isAddress || !openedFile.path ? name : openedFile.path;
      }
      if (hasElementOf(document.canvas ?? [], [DISPLAY_TYPE.TEXT])) await listFonts();
      // Needs path.value from the step above. It runs before show, so a file that fails there may
      // already be on the recent list.
      await noteOpened(request, document);
      await show(request, document);
      // Built from the live canvases and not from the file, so fonts replaced and outlines placed
      // while opening belong to the unchanged state.
      ProjectManager.noteUnchanged(buildDocument(visibleCanvases()));
      ProjectManager.isRestored = isRecovery;
      updateProjectStatus(projectID.value, isRecovery);
    } catch (error) {
      logger.error('=> project render', error);
      // A refused project sets no error flag and no error status, but the cache rule and the throw
      // below apply to it as well.
      const isRefused = error instanceof CancelOpenFile || error instanceof AppUpdateRequired || error === 'CANCEL';
      if (!isRefused) {
        isProjectFileError.value = true;
        status.value = PROJECT_STATUS.OPEN_ERROR;
        gtmImportProject({ source, result: 'fail' });
      }
      // What is to be brought back after a crash exists nowhere else.
      if (!isRecovery) await useCacheStore().clearProjectCache();
      // Callers have to expect a rejection for refusals too; the original error stays reachable as
      // cause.
      throw new Error(`open file error. [${String(error)}]`, { cause: error });
    } finally {
      // Also reached by the early return above, so the loading state ends on each way out.
      projectLoading.value = false;
    }
  }

  return { projectRender, projectParseCanvas, projectParseExt };
};
