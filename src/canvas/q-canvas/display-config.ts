import { cloneDeep, isUndefined, pickBy } from 'lodash-es';
import type { GroupMap, SceneElement } from '../contracts';
import { DISPLAY_VIEW_TYPE } from '../enums';
import type { DisplayConfig, LayerEntry, ProcessingLook } from './config-manager';
import type { ElementQuery } from './display-layer';
import type { QCanvas } from './q-canvas';

/** On a white sheet nobody would see what is printed in white. */
const FILM = 0xd0d4d4;

/** How elements show their processing, and the layers that they make. */
export class DisplayConfigMixin {
  /** `enableFill` says whether filled shapes show their fill; `groupData` and `originLayerData` join the tables. */
  updateDisplayConfig(
    this: QCanvas,
    config: DisplayConfig & { enableFill?: boolean; groupData?: GroupMap; updateCanvasDisplay?: boolean },
  ): void {
    const { enableFill, groupData, updateCanvasDisplay = true, ...own } = config;
    Object.assign(this.groupMap, groupData);
    Object.assign(this.layerMap, own.originLayerData);
    this.configManager.displayConfig = enableFill === undefined ? own : { ...own, enableShowFill: enableFill };
    const isPrint = this.configManager.displayConfig.viewType === DISPLAY_VIEW_TYPE.PRINT;
    this.viewport.bgLayer.backdrop.fillTint = isPrint ? FILM : 0xffffff;
    if (!updateCanvasDisplay) return;
    const { originLayerData: _layers, ...attributes } = own;
    this.viewport.updateInteractivedDisplay(enableFill === undefined ? attributes : { ...attributes, enableFill });
  }

  /** Fill flag and colours of single elements. */
  updateMultiDisplayConfig(this: QCanvas, list: readonly { id: string; config: ProcessingLook }[]): void {
    this.keepProcessingLooks(list);
    const elements = new Map(this.getInteractiveElements().map(element => [element.id, element]));
    for (const { id, config } of list) {
      const element = elements.get(id) as (SceneElement & { config?: ProcessingLook }) | undefined;
      // A record leaves alone what it doesn't say; here it means that there was no colour of its own.
      if (element?.config) Object.assign(element.config, pickBy(config, isUndefined));
      element?.parseJSON(config);
    }
  }

  /** Whatever state of the canvas undo brings back, its elements look as they are processed now. */
  keepProcessingLooks(this: QCanvas, list: readonly { id: string; config: ProcessingLook }[]): void {
    for (const { id, config } of list) this.processingLooks.set(id, { ...this.processingLooks.get(id), ...config });
  }

  /** What `updateMultiDisplayConfig` would have to bring back. */
  getMultiDisplayConfig(this: QCanvas, query?: ElementQuery): { id: string; config: ProcessingLook }[] {
    const looks = this.getViewportDisplayObjects(query).map(element => {
      const { isFill, config } = element as SceneElement & { config?: ProcessingLook };
      return { id: element.id, config: { isFill, lineColor: config?.lineColor, fillColor: config?.fillColor } };
    });
    if (query) return looks;
    // What is deleted now may come back.
    const shown = new Set(looks.map(({ id }) => id));
    const gone = [...this.processingLooks].filter(([id]) => !shown.has(id));
    return [...looks, ...gone.map(([id, config]) => ({ id, config: { ...config } }))];
  }

  /** Keeps the entries of layers in use; a new one is named by the user's name, else by `names`, else by its tag. */
  updateLayerMapByInteractiveElements(this: QCanvas, names: Readonly<Record<string, string>> = {}): void {
    const map: Record<string, LayerEntry> = {};
    let order = Math.max(0, ...Object.values(this.layerMap).map(entry => entry.order));
    for (const { layerTag } of this.getInteractiveElements())
      if (layerTag && !Object.hasOwn(map, layerTag))
        map[layerTag] = this.layerMap[layerTag] ?? {
          name: this.layerNamesRecord[layerTag] ?? names[layerTag] ?? layerTag,
          order: ++order,
          visible: true,
        };
    this.layerMap = map;
  }

  /** A copy: the canvas changes its own table in place, of which those who watch the list would hear nothing. */
  getLayerMapData(this: QCanvas): Record<string, LayerEntry> {
    return cloneDeep(this.layerMap);
  }

  getLayerNamesRecordData(this: QCanvas): Record<string, string> {
    return this.layerNamesRecord;
  }
}
