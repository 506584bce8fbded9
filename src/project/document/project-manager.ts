import { cloneDeep } from 'lodash-es';
import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import { isGroupTag } from '@/canvas/grouping';
import { logger, version } from '@/platform';
import { QCanvasManager } from '../canvases/registry';
import { neighbours, type CanvasParameters, type ProcessingDataSource } from '../neighbours';
import type { DeviceExtension } from '../device-extension';
import { BaseProjectManager } from './base-project-manager';
import { differs } from './differs';
import type { DeviceBlock, ProjectDocument } from './project-document';

export const VERSION = version ?? '0.0.0.0';

export interface ListedCanvas {
  id: string;
  title: string;
}

type Scheme = { id?: unknown };
/** What decides which processing parameters a canvas still needs. */
export type CanvasContent = Pick<CanvasRecord, 'id'> & { displays: readonly { id?: string }[] };

/** What an opened document holds of areas that have no store in this view: it goes back into the file as it came. */
interface KeptBlocks {
  extId: string;
  extName?: string;
  device: DeviceBlock;
  canvases: Map<string, Partial<CanvasRecord>>;
  members: Record<string, unknown>;
}

const KNOWN_MEMBERS = new Set([
  ...['canvasId', 'canvas', 'extId', 'extName', 'device', 'version', 'created', 'modify', 'ua', 'meta', 'cover'],
  'minRequiredVersion',
]);
const CANVAS_MEMBERS = new Set(['id', 'title', 'layerData', 'groupData', 'displays', 'extendInfo']);
const CANVAS_INFO = new Set(['version', 'rulerPluginData', 'gridOptions']);
const NO_MATERIAL_SCHEME = new Set<unknown>(['customize', 'official']);

const without = (record: object, known: ReadonlySet<string>) =>
  Object.fromEntries(Object.entries(record).filter(([key]) => !known.has(key)));

/** Builds the document of the open project, and tells whether the user has changed it. */
export class ProjectManager extends BaseProjectManager {
  static #kept: KeptBlocks | undefined;
  /** The document as the live canvases gave it when the project was opened or last saved. */
  static #unchanged: ProjectDocument | undefined;
  /** Brought back after a crash: it exists nowhere else. */
  static isRestored = false;

  static toJson(
    canvasId: string,
    canvasList: readonly ListedCanvas[],
    ext: DeviceExtension | null | undefined,
    dataSource: ProcessingDataSource | null | undefined,
    schemes: readonly Scheme[] = [],
    cover?: string,
  ): ProjectDocument {
    const canvas = canvasList.flatMap(({ id, title }) => this.#readCanvas(id, title) ?? []);
    return {
      canvasId,
      canvas,
      ...this.getExtension(ext),
      device: this.getDeviceData(ext, dataSource, canvas, schemes),
      version: VERSION,
      created: this.created,
      modify: Date.now(),
      ua: navigator.userAgent,
      meta: this.meta ?? [],
      ...(cover !== undefined && { cover }),
      minRequiredVersion: '',
      ...this.keptMembers,
    };
  }

  /** Members that only other versions know. */
  static get keptMembers(): Record<string, unknown> | undefined {
    return this.#kept?.members;
  }

  static getExtension(ext: DeviceExtension | null | undefined): Pick<ProjectDocument, 'extId' | 'extName'> {
    if (!ext) return { extId: this.#kept?.extId ?? '', extName: this.#kept?.extName ?? '' };
    return { extId: ext.id, extName: neighbours.device.extList?.find(({ extId }) => extId === ext.id)?.name };
  }

  static #readCanvas(id: string, title: string): CanvasRecord | undefined {
    const canvas = QCanvasManager.getCanvas(id);
    if (!canvas) {
      logger.warn('=> project document: canvas is missing', id);
      return undefined;
    }
    const record = canvas.exportCanvasProjectJSON();
    const kept = this.#kept?.canvases.get(id);
    return {
      ...record,
      title,
      // The canvas goes on changing its own tables.
      layerData: cloneDeep(record.layerData),
      groupData: cloneDeep(record.groupData),
      extendInfo: { ...kept?.extendInfo, ...record.extendInfo },
      ...(kept && without(kept, CANVAS_MEMBERS)),
    };
  }

  static getDeviceData(
    ext: DeviceExtension | null | undefined,
    dataSource: ProcessingDataSource | null | undefined,
    canvases: readonly CanvasContent[],
    schemes: readonly Scheme[] = [],
  ): DeviceBlock {
    if (!ext && this.#kept) return this.#kept.device;
    const data = dataSource?.projectData ?? new Map<string, CanvasParameters>();
    const used = this.#pruneParameters(data, canvases, schemes);
    return {
      id: ext?.id ?? '',
      power: ext?.deviceInfo?.power || ext?.config?.defaultPower || 0,
      data,
      ...used,
      ...(ext && { customProjectData: ext.getCustomProjectData?.() }),
    };
  }

  /** Parameters of what is on the given canvases only, by canvas. */
  static getFormatProcessParams(
    ext: DeviceExtension | null | undefined,
    dataSource: ProcessingDataSource | null | undefined,
    canvases: readonly CanvasContent[],
    schemes: readonly Scheme[] = [],
  ): Map<string, CanvasParameters> {
    const { data, smbData } = this.getDeviceData(ext, dataSource, canvases, schemes);
    return data?.size ? data : (smbData ?? data ?? new Map<string, CanvasParameters>());
  }

  static #pruneParameters(
    data: Map<string, CanvasParameters>,
    canvases: readonly CanvasContent[],
    schemes: readonly Scheme[],
  ) {
    const materialList: { id?: unknown }[] = [];
    const materialTypeList: Scheme[] = [];
    for (const [canvasId, parameters] of data) {
      const canvas = canvases.find(({ id }) => id === canvasId);
      if (!canvas) {
        data.delete(canvasId);
        continue;
      }
      const material = parameters.data?.[parameters.mode ?? '']?.material;
      const local = material ? neighbours.materials.localMaterial?.find(({ id }) => id === material) : undefined;
      if (local && !materialList.some(({ id }) => id === local.id)) materialList.push(local);

      const ids = new Set(canvas.displays.map(({ id }) => id));
      const types = new Set<unknown>();
      for (const [id, element] of parameters.displays ?? []) {
        if (!ids.has(id)) parameters.displays!.delete(id);
        else for (const { materialType } of Object.values(element.data ?? {})) types.add(materialType);
      }
      materialTypeList.push(...schemes.filter(({ id }) => types.has(id) && !NO_MATERIAL_SCHEME.has(id)));
    }
    return { materialList, materialTypeList };
  }

  // ---- the opened document

  static keep(document: ProjectDocument): void {
    const { extId = '', extName, device, canvas = [] } = document;
    this.#kept = {
      extId,
      extName,
      device: device ?? { id: '', power: 0, materialList: [], materialTypeList: [] },
      canvases: new Map(
        canvas.map(record => [
          record.id,
          { ...without(record, CANVAS_MEMBERS), extendInfo: without(record.extendInfo ?? {}, CANVAS_INFO) },
        ]),
      ),
      members: without(document, KNOWN_MEMBERS),
    };
  }

  /** Elements that had to get ids of their own take copies of the settings of those whose ids they had. */
  static copyElementSettings(canvasId: string, renewed: readonly { id: string; formerId: string }[]): void {
    const displays = this.#kept?.device.data?.get?.(canvasId)?.displays;
    if (!(displays instanceof Map)) return;
    for (const { id, formerId } of renewed)
      if (displays.has(formerId)) displays.set(id, cloneDeep(displays.get(formerId)!));
  }

  // ---- changes

  /** From now on the project counts as changed when it differs from this. */
  static noteUnchanged(document: ProjectDocument): void {
    this.#unchanged = document;
    this.isRestored = false;
  }

  static hasChanged(...parts: Parameters<typeof ProjectManager.toJson>): boolean {
    if (this.isRestored) return true;
    const document = this.toJson(...parts);
    const before = this.#unchanged ?? this.latestJson;
    if (!before) return document.canvas.length > 1 || Boolean(document.canvas[0]?.displays.length);
    return differs(before, document);
  }

  /**
   * Whether an element has changed its group. The comparison of documents passes over that: the tags of elements
   * without a group come and go.
   */
  static hasRegrouped(elements: readonly { id: string; groupTag: string }[]): boolean {
    const records = this.#unchanged?.canvas.flatMap(({ displays }) => displays) ?? [];
    const tags = new Map(records.map(({ id, groupTag }) => [id, groupTag]));
    return elements.some(({ id, groupTag }) => {
      const before = tags.get(id);
      return tags.has(id) && before !== groupTag && (isGroupTag(before) || isGroupTag(groupTag));
    });
  }

  static override reset(): void {
    super.reset();
    this.#kept = undefined;
    this.#unchanged = undefined;
    this.isRestored = false;
  }
}
