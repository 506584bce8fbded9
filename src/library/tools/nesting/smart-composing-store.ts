/*
 * Sends the chosen parts to a computation and moves them to the places it answers with. A run
 * drops locked elements, gathers the rest into items by group, adds their paths and lead lines,
 * and hands the result to applyPlacements. The id of the latest run is shared between starting and
 * stopping, and an answer counts only while its own id is still there. The settings live beside
 * this and follow the kind of machine and its reach, though a run takes most of them from its
 * caller.
 */
import { groupBy, pick } from 'lodash-es';
import { defineStore } from 'pinia';
import { reactive, ref } from 'vue';
import { isGroupTag } from '@/canvas/grouping';
import type { ElementRecord } from '@/canvas/model/record';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { LeadLineEntry } from '@/protocol/lead-lines';
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';
import { applyPlacements, type SmartComposingPlacement } from './apply-placements';
import {
  DEFAULT_LASER_SMART_COMPOSING_ARGS,
  DEFAULT_PRINT_SMART_COMPOSING_ARGS,
  type NestingSettings,
} from './nesting-settings';

const EXEC_SMART_COMPOSING = 5;
const EXEC_SMART_COMPOSING_ACTION = 'EXEC_SMART_COMPOSING_ACTION';

/**
 * The start position is left out because a run reads it from the config itself, not from what its
 * caller passes.
 */
export type NestingParams = Omit<NestingSettings, 'sheetType' | 'forceUpdBg' | 'getStartPos'>;

/** What is placed as one: a group, or an element that is in none. */
interface NestingItem {
  id: string;
  displays: { displayId: string; path: string; tangentLineData: LeadLineEntry['tangentLineData'] }[];
}

/** Places parts on a sheet; its settings last as long as the page. */
export const useSmartComposingStore = defineStore('smartComposing', () => {
  // A copy, so that changes by the user don't reach the defaults, which are needed again when the
  // machine changes.
  const config = reactive<NestingSettings>({ ...DEFAULT_LASER_SMART_COMPOSING_ARGS });
  const isPrintType = ref(false);
  /** The sheet's size, unless the user gives it another one. */
  const usual: { width: number; height: number } = pick(DEFAULT_LASER_SMART_COMPOSING_ARGS, 'width', 'height');
  /** The computation that counts; a late answer of another doesn't. */
  let run = '';

  function updateConfig(key: string, value: unknown): void {
    // Keys that the settings don't have are ignored. False, 0 and an empty text still count as
    // known and can be replaced.
    const known = (config as Record<string, unknown>)[key];
    if (known !== undefined && known !== null) Object.assign(config, { [key]: value });
  }

  /** Printers and cutters begin with settings of their own. */
  function followMachine(isPrinter: boolean): void {
    // Being told the same kind again must not undo what the user has set, because the next step
    // replaces every setting.
    if (isPrinter === isPrintType.value) return;
    isPrintType.value = isPrinter;
    Object.assign(config, isPrinter ? DEFAULT_PRINT_SMART_COMPOSING_ARGS : DEFAULT_LASER_SMART_COMPOSING_ARGS);
    // The laser's size is taken for printers too. A printer's 356 by 460 doesn't equal 600 by 600,
    // so followReach leaves it alone. Back on a cutter, the reach has to be told again.
    Object.assign(usual, pick(DEFAULT_LASER_SMART_COMPOSING_ARGS, 'width', 'height'));
  }

  /** On a sheet that the machine can't reach as a whole, parts would be placed where nothing is cut. */
  function followReach(reach: { width: number; height: number }): void {
    // A side still follows the machine while it equals the last size set here. Since the cap is
    // the default and not the present size, a side cut to 300 grows to 600 when the reach becomes
    // 1200. A reach of 0 changes nothing.
    for (const side of ['width', 'height'] as const)
      if (reach[side] && config[side] === usual[side])
        config[side] = usual[side] = Math.min(DEFAULT_LASER_SMART_COMPOSING_ARGS[side], reach[side]);
  }

  async function getBaseInfo(canvas: QCanvas, ids: string[]) {
    const canvasData = await canvas.getCanvasData({
      vectorScaleNum: 1,
      ids,
      imageData: false,
      path: false,
      excludeOutSide: false,
      clearSelected: false,
    });
    const tangentLineData = neighbours.device.ext?.tangentLine?.getTangentLineDataById(ids) ?? [];
    return { canvasData, tangentLineData };
  }

  async function getDisplayInfo(
    canvas: QCanvas,
    groups: ElementRecord[][],
    leadLines: LeadLineEntry[],
  ): Promise<NestingItem[]> {
    const prefer = (neighbours.device.ext?.config.smartComposingMode as string | undefined) ?? 'accuracy';
    const ids = groups.flat().map(({ id }) => id!);
    // Answered in the order of the drawing, whatever order is asked for.
    const elements = canvas.getInteractiveElements({ ids });
    const paths = await canvas.getDisplaysPath(elements, { prefer });
    // Paths are matched to elements by position, so the map must be built from the same list that
    // was passed on, not from the ids.
    const pathOf = new Map(elements.map(({ id }, i) => [id, paths[i]]));
    // If only one member of a group takes part, it goes under its own id and not under the group's
    // tag.
    return groups.map(members => ({
      id: members.length > 1 ? members[0].groupTag! : members[0].id!,
      displays: members.map(({ id }) => ({
        displayId: id!,
        path: pathOf.get(id!) ?? '',
        tangentLineData: leadLines.find(entry => entry.id === id)?.tangentLineData ?? [],
      })),
    }));
  }

  // Puts the settings under the names that the computation takes. The id is the run's own, the
  // same one by which stopSmartComposing ends it.
  function execSmartComposing(element: NestingItem[], params: NestingParams, id: string) {
    const { width: w, height: h, regionsFile, commonBounds, space, breakUp, enableRotate, includeIsOne } = params;
    const request = {
      element,
      sheet: { w, h, regionsFile },
      holes: {},
      is_same_side: commonBounds,
      spacing: space,
      scatter: breakUp,
      auto_rotate: enableRotate,
      includeIsOne,
      id,
    };
    return kvq.execFxAlgorithmAction<SmartComposingPlacement[] | null>(
      EXEC_SMART_COMPOSING,
      request,
      crypto.randomUUID(),
      crypto.randomUUID(),
    );
  }

  /** False when the parts don't fit, nothing when there is no result. */
  async function startSmartComposing(
    ids: string[],
    params: NestingParams,
  ): Promise<{ success: true; ratio?: number } | false | undefined> {
    const { canvas } = useEditorStore();
    if (!canvas) return undefined;
    // Set before the first wait, so a later start or a stop during any of the waits below makes
    // this run outdated.
    const own = (run = `${EXEC_SMART_COMPOSING_ACTION}:${crypto.randomUUID()}`);
    // What is locked stays where it is.
    const free = canvas.transformer.withoutLocked(canvas.getInteractiveElements({ ids })).map(({ id }) => id);
    if (!free.length) return undefined;
    const { canvasData, tangentLineData } = await getBaseInfo(canvas, free);
    if (!canvasData.length) return undefined;
    // Members of a group share its tag as key and fall together; an element without one is keyed
    // by its own id and stays alone.
    const groups = Object.values(groupBy(canvasData, ({ id, groupTag }) => (isGroupTag(groupTag) ? groupTag : id)));
    const placements = await execSmartComposing(await getDisplayInfo(canvas, groups, tangentLineData), params, own);
    // Checked after the last wait and before anything moves, so an outdated answer leaves the
    // drawing as it was.
    if (run !== own || !placements?.length) return undefined;
    if (placements[0].errorMode) return false;

    // Without a start position, applyPlacements falls back to an offset of 0, 0.
    applyPlacements(canvas, placements, { breakUp: params.breakUp, offset: findStart() });
    return { success: true, ratio: placements[0].ratio };
  }

  // Asking the device may throw. The parts are then still placed, only without an offset.
  function findStart(): { x: number; y: number } | undefined {
    try {
      return config.getStartPos();
    } catch (error) {
      console.warn('The printable area is not known:', error);
      return undefined;
    }
  }

  async function stopSmartComposing(): Promise<void> {
    const stopped = run;
    // Forgotten before the wait, so an answer that arrives while the worker is being ended is
    // already ignored.
    run = '';
    if (stopped) await kvq.killSomeWorker([stopped]);
  }

  async function recognizeCustomRegion(forceUpdBg: boolean): Promise<{ recognizePath: string; errKey?: string }> {
    const answer = await neighbours.device.ext?.smartComposing?.takePhotoAndRecognize(forceUpdBg);
    return answer ?? { recognizePath: '' };
  }

  return {
    config,
    isPrintType,
    updateConfig,
    followMachine,
    followReach,
    getBaseInfo,
    getDisplayInfo,
    execSmartComposing,
    startSmartComposing,
    stopSmartComposing,
    recognizeCustomRegion,
  };
});
