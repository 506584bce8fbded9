/*
 * Works out closed lines at a set distance from elements, shows them on the temporary layer, and
 * then either takes them into the drawing or destroys them. A request passes through three stages:
 * elements become path strings, each string is offset and the parts are joined, and the results
 * are drawn as temporary path elements. The steps share the elements now shown, a marker for the
 * latest request and a map of results kept for reuse. Confirming and clearing both empty that map,
 * while drawing a new preview keeps it.
 */
import { isClosedContour } from '@/geometry/closed';
import { PathData } from '@/geometry/path-data';
import type { PathFillRule } from '@/geometry/path-kit';
import type { StrokeSettings } from '@/geometry/stroke-commands';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../contracts';
import { OPERATION_TYPE } from '../enums';
import { shownAmong } from '../grouping';
import { getMatrixWithin } from '../model/element-transform';
import { createDisplayByType } from '../model/kinds';
import { isBitmap } from './bitmap-masks';
import type { ElementQuery } from './display-layer';
import { OutlinePathObject, unionPaths } from './outline-routines';
import type { QCanvas } from './q-canvas';

export interface OutlineRequest {
  query?: ElementQuery;
  /**
   * Path strings that stand in for elements. With them the query is not read, and both `hasBitmap`
   * and `hasVector` come back false.
   */
  dataSource?: string[];
  /** Millimetres. */
  offset: number;
  join?: string;
  cap?: string;
  keepInner?: boolean;
  dir?: ('inner' | 'external')[];
  miter_limit?: number;
  pathOrigin?: SceneElement[];
  toSaveResult?: boolean;
}

export interface OutlineResult {
  outlinePath: string[];
  hasBitmap: boolean;
  hasVector: boolean;
}

/**
 * A lone move to the origin draws nothing, so it counts as empty just like an empty string.
 */
const isNothing = (path: string) => !path || path === 'M0,0';
const fillRuleOf = (element?: SceneElement) => (element as { fillRule?: PathFillRule } | undefined)?.fillRule;

/** Closed lines at a distance around elements, or inside them. */
export class OutlineMixin {
  /** Shows the outline until it is confirmed or cleared. Of several requests the last one counts. */
  async generateOutline(this: QCanvas, request: OutlineRequest): Promise<OutlineResult> {
    // A fresh object serves as the mark of this call. Whoever calls later overwrites it, and the
    // comparison after the awaits then fails for the older call.
    const current = (this.outlineRequest = {});
    const elements = request.dataSource ? [] : shownAmong(this.getViewportDisplayObjects(request.query ?? 'selected'));
    const { pathStrings, pathOrigin, ...kinds } = await this.displaysToPathString(elements);
    const dataSource = request.dataSource ?? pathStrings;
    // Settings and paths together form the key, so moving an element or changing the offset leads
    // to a new calculation.
    const key = request.toSaveResult ? JSON.stringify([outlineSettings(request), dataSource]) : undefined;
    const known = key === undefined ? undefined : this.tempOutlineMap.get(key);
    // The spread lets a `pathOrigin` of the request win over the elements found here, while
    // `dataSource` comes last because it is already settled.
    const { outlinePath } = known ?? (await this.getOutlinePath({ pathOrigin, ...request, dataSource }));
    if (key !== undefined) this.tempOutlineMap.set(key, { outlinePath });
    // An overtaken request still stores and returns its result; it just does not replace the newer
    // preview.
    if (this.outlineRequest === current) this.drawOutline(outlinePath);
    return { outlinePath, ...kinds };
  }

  /** What elements look like from outside, in millimetres; of pictures, what can be seen. */
  async displaysToPathString(
    this: QCanvas,
    elements: readonly SceneElement[],
  ): Promise<{ pathStrings: string[]; pathOrigin: SceneElement[]; hasBitmap: boolean; hasVector: boolean }> {
    const pathStrings: string[] = [];
    // One after the other and without skipping: `pathStrings[i]` must belong to `elements[i]`,
    // since the fill rule is later looked up by index.
    for (const element of elements) {
      if (isBitmap(element)) await element.prepareOutlinePath();
      // The clone takes the transform, so the path that the element handed out keeps its own
      // coordinates.
      const path = element.toPathData({ useOutline: true }).clone().transform(getMatrixWithin(element, this.viewport));
      pathStrings.push(path.toString());
    }
    // For an empty list both flags are false, because `every` is true of nothing.
    return {
      pathStrings,
      pathOrigin: [...elements],
      hasBitmap: elements.some(isBitmap),
      hasVector: !elements.every(isBitmap),
    };
  }

  /** One path for each direction that was asked for, the inner one first. */
  async getOutlinePath(this: QCanvas, request: OutlineRequest): Promise<{ outlinePath: string[] }> {
    const { dataSource = [], pathOrigin = [], offset, dir = ['external'], keepInner = true } = request;
    const outlinePath: string[] = [];
    const stroke: StrokeSettings = { join: request.join, cap: request.cap, miterLimit: request.miter_limit ?? 4 };
    // A failure is logged and not passed on. The caller then gets the directions finished so far,
    // perhaps none.
    try {
      // The fixed order decides the positions in the result, whatever the order in `dir`. With an
      // offset of 2 the distances are -2 and then 2.
      for (const direction of ['inner', 'external'] as const) {
        if (!dir.includes(direction)) continue;
        const distance = direction === 'inner' ? -offset : offset;
        const parts: PathData[] = [];
        for (const [index, source] of dataSource.entries()) {
          // Thousands of letters take a while: the page stays alive between them.
          await new Promise(resolve => setTimeout(resolve));
          parts.push(offsetOutline(new PathData().addString(source), distance, stroke, fillRuleOf(pathOrigin[index])));
        }
        // An empty result is pushed too, so with both directions the outer path stays at index 1.
        // Drawing skips the empty one.
        outlinePath.push(await joinOutlines(parts, keepInner));
      }
    } catch (error) {
      console.error('[getOutlinePath] error', error);
    }
    return { outlinePath };
  }

  drawOutline(this: QCanvas, paths: string | string[]): void {
    // The former preview goes, but stored results stay for the next request with the same key.
    this.clearOutline({ retainSaveMap: true });
    const { fillColor, lineColor, layerColor, layerTag, viewType } = this.configManager.displayConfig;
    this.tempOutline = [paths].flat().flatMap(dPath => {
      if (isNothing(dPath)) return [];
      const record = { dPath, isFill: false, fillColor, lineColor, layerColor, layerTag, viewType };
      const element = createDisplayByType<SceneElement>(DISPLAY_TYPE.PATH, record);
      return element ? this.tempLayer.addChild(element) : [];
    });
  }

  /** What is shown becomes part of the drawing, and is selected. One step. */
  confirmOutline(this: QCanvas): void {
    // An undo meanwhile takes away what only shows.
    const outlines = (this.tempOutline ?? []).filter(({ destroyed }) => !destroyed);
    // Let go of the list before clearing, or `clearOutline` would destroy the very elements that
    // are about to be added.
    this.tempOutline = null;
    this.clearOutline();
    if (!outlines.length) return;
    // Copied before `executeSelect` changes the selection, so that the record can hold the state
    // from before.
    const before = {
      prevSelectedIDs: [...this.transformer.selectedIDs],
      prevSelectedGroupTags: [...this.selectedGroupTags],
    };
    const actionTag = this.generatorRecordId();
    const addIDs = outlines.map(({ id }) => id);
    const type = OPERATION_TYPE.GENERATE_OUTLINE;
    this.sendOperationMessage(type, { addIDs, removeIDs: [] }, 'before', actionTag);
    for (const outline of outlines) {
      // Asked again for each outline, before it is added: if the highest is 7, this one gets 8 and
      // the next goes above it.
      const top = this.curMaxZOrder();
      outline.removeFromParent();
      // The hook is held back here and called by hand below, once `zOrder` has its final value.
      this.addToDisplayLayer(outline, { autoSelected: false, ignoreUpdateZOrder: true, ignoreAfterHook: true });
      outline.zOrder = top + 1;
      this.afterAddToDisplayLayer(outline);
    }
    this.refreshDisplayListZOrder();
    this.executeSelect(outlines, []);
    this.sendOperationMessage(type, { addIDs, removeIDs: [] }, 'after', actionTag);
    this.recordOperationLogWithProps(
      outlines,
      { ...before, nextSelectedIDs: addIDs, nextSelectedGroupTags: [] },
      { type, actionTag },
    );
  }

  clearOutline(this: QCanvas, { destroy = true, retainSaveMap = false } = {}): void {
    // No endless loop: `confirmOutline` calls back with `destroy` left at true, which passes this
    // branch by.
    if (!destroy) {
      this.confirmOutline();
      return;
    }
    for (const outline of this.tempOutline ?? []) outline.destroy();
    this.tempOutline = null;
    if (!retainSaveMap) this.tempOutlineMap.clear();
  }
}

/**
 * The order is part of the key. Settings left out become null in JSON and so keep their place, as
 * in [2,null,null,null,null,["external"]].
 */
const outlineSettings = ({ offset, keepInner, join, cap, dir, miter_limit: miterLimit }: OutlineRequest) => [
  offset,
  keepInner,
  join,
  cap,
  miterLimit,
  dir,
];

/**
 * Either an explicit closing command or points that `isClosedContour` accepts will do, so a
 * contour drawn back to its start needs no Z.
 */
export const isClosed = (contour: PathData) =>
  contour.commands.at(-1)?.type === 'Z' || isClosedContour(contour.getPoints());

/** Areas grow or shrink; a line gets an area around it, and has nothing inside. */
function offsetOutline(path: PathData, distance: number, stroke: StrokeSettings, fillRule?: PathFillRule): PathData {
  // Also catches the -0 that an inner outline with offset 0 brings.
  if (!distance) return path;
  // Closed contours are offset together in one path, because the fill rule can tell a hole from an
  // area only when it sees them all.
  const [areas, lines] = [new PathData(), new PathData()];
  for (const contour of path.iterateContoursAsPathData()) {
    const target = isClosed(contour) ? areas : lines;
    contour.forEachCommand(command => target.addCommand(command));
  }
  const result = areas.commandCount ? areas.offsetPath(distance, stroke, null, fillRule) : new PathData();
  // A stroke spreads half its width to either side, so a distance of 2 needs a width of 4. For a
  // negative distance open lines are dropped.
  if (distance > 0 && lines.commandCount)
    lines
      .stroke({ ...stroke, width: 2 * distance, simplifyIntersect: true })
      .forEachCommand(command => result.addCommand(command));
  return result;
}

/** Without inner lines, every contour counts as filled. */
async function joinOutlines(parts: readonly PathData[], keepInner: boolean): Promise<string> {
  // Taken apart, a ring becomes two filled shapes, and their union swallows the hole.
  const contours = keepInner ? parts : parts.flatMap(part => [...part.iterateContoursAsPathData()]);
  const drawn = contours.filter(path => path.commandCount).map(path => new OutlinePathObject(path));
  // A single part that keeps its inner lines needs no union and is written out as it is.
  return drawn.length > 1 || !keepInner ? (await unionPaths(drawn)).dPath : (drawn[0]?.data.toString() ?? '');
}
