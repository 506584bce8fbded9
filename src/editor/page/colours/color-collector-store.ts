/*
 * Keeps an index of the paints on the current canvas and derives from it the swatches, the picked
 * swatch and the ids of the elements that carry it. Canvas events lead to a debounced rebuild,
 * which carries the pick over from the old index to the new one and then swaps the index in; the
 * computed values follow. When the canvas changes, tryCachePreCanvasColor has to run while the
 * editor's current id is still that of the canvas being left, and activeCanvasColor then restores
 * the collect type of the next one.
 */
import { useDebounceFn } from '@vueuse/core';
import { defineStore } from 'pinia';
import { computed, ref, shallowRef } from 'vue';
import { CANVAS_EVENT } from '@/canvas/enums';
import { useEditorStore } from '@/project/stores/editor-store';
import { useObjectStyleStore } from '@/project/stores/object-style-store';
import { GlobalCanvasEventHandlers } from '@/project/canvases/event-manager';
import {
  collectColours,
  CollectorType,
  followPick,
  idsOfPick,
  idsPaintedLike,
  listColours,
  type CollectorKind,
  type ColourPick,
} from './collect-colours';

const PAUSE = 100;
const CHANGES = [CANVAS_EVENT.NEW_DISPLAYS_ADDED, CANVAS_EVENT.DISPLAYS_REMOVED, CANVAS_EVENT.THUMBNAIL_CHANGED];

/** The colours of the current canvas, and which elements have them. Made anew after each change. */
export const useColorCollectorStore = defineStore('colorCollector', () => {
  const editor = useEditorStore();
  const style = useObjectStyleStore();
  // A shallow ref notices only a new index, not a change inside its maps, so each rebuild has to
  // assign a whole new one.
  const index = shallowRef(collectColours([]));
  const colorCollectType = ref<CollectorKind>(CollectorType.FillAndStroke);
  const currentPickColor = shallowRef<ColourPick>();
  /** What each canvas shows, while another one is current. */
  const canvasToColorCache = new Map<string, CollectorKind>();

  // An element without an id gives an empty list here, which flatMap drops.
  const selectedDisplayIds = computed(() => editor.selected.data.flatMap(({ id }) => id ?? []));
  const shown = computed(() => listColours(index.value, colorCollectType.value, selectedDisplayIds.value));
  const pickedIds = (kind: 'fill' | 'stroke') => {
    // Without a selection, each element with the picked colour counts; with one, only the selected
    // among them do.
    const ids = idsOfPick(index.value, kind, currentPickColor.value);
    const selected = new Set(selectedDisplayIds.value);
    return selected.size ? ids.filter(id => selected.has(id)) : ids;
  };

  /** Machines with a laser have layers instead. */
  function addAllExistedDisplays(): void {
    if (style.showLayerUI) return;
    const elements = editor.canvas?.getInteractiveElements() ?? [];
    const next = collectColours(elements.map(({ id, zOrder, displayStyle }) => ({ id, zOrder, ...displayStyle })));
    // Has to come before the index is replaced: followPick compares the paint of the same elements
    // in both, and with two equal indexes the pick would never move.
    currentPickColor.value = followPick(currentPickColor.value, index.value, next);
    index.value = next;
  }
  // A burst of events gives one rebuild, 100 ms after the last of them, but no later than 300 ms
  // after the first.
  const followSoon = useDebounceFn(addAllExistedDisplays, PAUSE, { maxWait: 3 * PAUSE });
  const canvases = GlobalCanvasEventHandlers.getInstance();
  for (const event of CHANGES) canvases.on(event, () => void followSoon());

  function reset(): void {
    index.value = collectColours([]);
    colorCollectType.value = CollectorType.FillAndStroke;
    currentPickColor.value = undefined;
  }

  return {
    colorCollectType,
    currentPickColor,
    selectedDisplayIds,
    addAllExistedDisplays,
    reset,
    selectedColors: computed(() => shown.value.colours),
    hasKnockout: computed(() => shown.value.hasKnockout),
    selectedFillColorDisplayIds: computed(() => pickedIds('fill')),
    selectedStrokeColorDisplayIds: computed(() => pickedIds('stroke')),
    setCurrentPickColor(pick: ColourPick): void {
      currentPickColor.value = pick;
    },
    clearCurrentPickColor(): void {
      currentPickColor.value = undefined;
    },
    /** For commands: what was changed a moment ago counts already. */
    getSameAttributeDisplayIds(displayId: string, type: CollectorKind): string[] {
      // Rebuilds at once instead of waiting for the debounced run, so the answer fits the canvas
      // as it is now.
      addAllExistedDisplays();
      return idsPaintedLike(index.value, displayId, type);
    },

    tryCachePreCanvasColor(): void {
      if (style.showLayerUI || !editor.currentId) return;
      // Stored before the reset, which sets the collect type back to fill and stroke.
      canvasToColorCache.set(editor.currentId, colorCollectType.value);
      reset();
    },
    activeCanvasColor(canvasId: string): void {
      // A canvas that was never left has no entry and starts with fill and stroke.
      colorCollectType.value = canvasToColorCache.get(canvasId) ?? CollectorType.FillAndStroke;
    },
    removeCanvasColor(canvasId: string): void {
      canvasToColorCache.delete(canvasId);
    },
  };
});
