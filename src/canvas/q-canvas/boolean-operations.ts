import { nanoid } from 'nanoid';
import { Matrix, type MatrixLike } from '@/geometry/matrix';
import { toRowMajor } from '@/geometry/path-kit';
import type { PointLike } from '@/geometry/point';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { ElementRecord, SceneElement } from '../contracts';
import { BOOL_OP, OPERATION_TYPE } from '../enums';
import { ascending, isGrouped, shownAmong } from '../grouping';
import { clonePickDisplayStyle } from '../model/display-style';
import { getMatrixWithin } from '../model/element-transform';
import { pickInheritableAttributes } from '../model/inherited-attributes';
import { createDisplayByType } from '../model/kinds';
import { joinNotes } from '../model/outline-notes';
import type { SceneNode } from '../scene';
import { type ElementQuery, idsOf } from './display-layer';
import type { QCanvas } from './q-canvas';
import type { Splitter } from './split-elements';

/** Path text, matrix in row order (a, c, tx, b, d, ty, 0, 0, 1), fill rule: what the path workers take. */
export type PathTriple = [path: string, matrix: number[], fillRule: string];

export interface BooleanInput {
  /** For the polygon clipper: points of each element in millimetres. */
  pointsList: PointLike[][][];
  selectedIds: string[];
  isFill: boolean;
  bottomIndex: number;
  layerTag?: string;
  layerColor?: string;
  visible: boolean;
  skiaData?: { op: string; pathInfos: PathTriple[] };
  /** What the result takes over from the lowest element. */
  inheritAttr: ElementRecord;
}

export interface BooleanResultOptions {
  isFill?: boolean;
  layerColor?: string;
  layerTag?: string;
  visible?: boolean;
  fillRule?: string;
  inheritAttr?: ElementRecord;
  selectedIDs?: string[];
}

/** How elements are replaced by what is made of them. */
export interface ConversionOptions {
  autoSelected?: boolean;
  willRecord?: boolean;
  json?: ElementRecord;
}

const NOTHING_LEFT = 'M0,0';
const FRACTION_DIGITS = 6;

const fillRuleOf = (element: SceneElement) => (element as { fillRule?: string }).fillRule ?? 'nonzero';

/** Turning elements into paths and back. Each operation is one step for plug-ins and for undo. */
export class BooleanOperationsMixin {
  getPathInfos(
    this: QCanvas,
    {
      query = 'selected',
      relMatArr = 'viewport',
    }: { query?: ElementQuery; relMatArr?: 'viewport' | readonly number[] | null } = {},
  ): PathTriple[] {
    const frame = Array.isArray(relMatArr) ? new Matrix(...(relMatArr as number[])).invert() : null;
    const matrixOf = (element: SceneElement): MatrixLike => {
      if (relMatArr === 'viewport') return getMatrixWithin(element, this.viewport);
      return frame ? Matrix.product(frame, element.worldTransform) : element.localTransform;
    };
    return this.getViewportDisplayObjects(query).map(element => [
      element.toPathString(),
      toRowMajor(matrixOf(element)),
      fillRuleOf(element),
    ]);
  }

  /** Nothing when a bitmap is among the elements. */
  getBoolEleInfo(
    this: QCanvas,
    op: string,
    given: readonly SceneElement[] = this.selected,
    { mode = 'clipper' }: { mode?: 'clipper' | 'skia' | (string & {}) } = {},
  ): BooleanInput | Record<string, never> {
    const elements = shownAmong(given);
    if (!elements.length || elements.some(({ type }) => type === DISPLAY_TYPE.BITMAP)) return {};
    const order = Math.min(...elements.map(({ zOrder }) => zOrder));
    const last = elements.length - 1;
    const bottomIndex = elements[last].zOrder === order ? last : elements.findIndex(({ zOrder }) => zOrder === order);
    const bottom = elements[bottomIndex];
    const { sourceId: _sourceId, ...inheritAttr } = pickInheritableAttributes(bottom);
    const input: BooleanInput = {
      pointsList: mode === 'skia' ? [] : elements.map(element => realPoints(element, this.viewport)),
      selectedIds: idsOf(elements),
      isFill: isResultFilled(op, elements),
      bottomIndex,
      layerTag: bottom.layerTag,
      layerColor: bottom.layerColor,
      visible: bottom.visible,
      inheritAttr,
    };
    if (mode === 'skia')
      input.skiaData = { op, pathInfos: this.getPathInfos({ query: [...elements].sort(ascending) }) };
    return input;
  }

  /** Puts the outline in the place of what it was made of. An empty one leaves nothing there. */
  drawBoolResult(this: QCanvas, op: string, pathString: string, options: BooleanResultOptions = {}): void {
    const { selectedIDs = [], inheritAttr, ...given } = options;
    const sources = this.getViewportDisplayObjects(selectedIDs).sort(ascending);
    const step = { type: OPERATION_TYPE.BOOL_OPERATION, autoSelected: true, willRecord: true };
    if (!pathString || pathString === NOTHING_LEFT) return this.replaceElements(sources, [], step);
    const { fillColor, lineColor } = this.configManager.displayConfig;
    const result = createDisplayByType<SceneElement>(DISPLAY_TYPE.PATH, {
      id: nanoid(),
      type: DISPLAY_TYPE.PATH,
      dPath: pathString,
      graphicX: 0,
      graphicY: 0,
      fillColor,
      lineColor,
      ...given,
      isFill: options.isFill ?? isResultFilled(op, sources),
      ...inheritAttr,
      // It is still the shape that was cut.
      ...(op === BOOL_OP.DIFFERENCE && { sourceId: sources[0]?.id }),
    });
    if (result) this.replaceElements(sources, [result], step);
  }

  /** One path of all the elements, overlaps left open; a single text becomes one, too. */
  makeCompoundPath(
    this: QCanvas,
    query: ElementQuery = 'selected',
    { autoSelected = true, willRecord = true, json = {} }: ConversionOptions = {},
  ): SceneElement | null {
    const sources = shownAmong(this.getViewportDisplayObjects(query))
      .filter(({ type }) => type !== DISPLAY_TYPE.BITMAP)
      .sort(ascending);
    if (sources.length < 2 && sources[0]?.type !== DISPLAY_TYPE.TEXT) return null;
    const { x, y } = this.getDisplaysBounds(sources);
    const path = this.buildCompoundPath(sources, { fillRule: 'evenodd', ...json }, { x, y });
    if (!path) return null;
    const type = OPERATION_TYPE.MAKE_COMPOUND_PATH;
    this.replaceElements(sources, [path], { type, autoSelected, willRecord });
    return path;
  }

  /** A path of the elements, not yet on the canvas, whose own coordinates begin at `origin` (millimetres). */
  buildCompoundPath(
    this: QCanvas,
    sources: readonly SceneElement[],
    json: ElementRecord,
    origin: PointLike = { x: 0, y: 0 },
  ): SceneElement | null {
    const dPath = sources
      .map(source => {
        const matrix = getMatrixWithin(source, this.viewport).translate(-origin.x, -origin.y);
        return source.toPathData().clone().transform(matrix, { fractionPrecision: FRACTION_DIGITS }).toString();
      })
      .join('');
    if (!dPath) return null;
    const [lowest] = sources;
    const highest = sources.at(-1)!;
    const { layerColor, layerTag } = lowest;
    const customData = joinNotes(sources);
    const path = createDisplayByType<SceneElement>(DISPLAY_TYPE.PATH, {
      ...json,
      ...(customData && { customData: { ...json.customData, ...customData } }),
      ...clonePickDisplayStyle(lowest.displayStyle),
      type: DISPLAY_TYPE.PATH,
      dPath,
      x: origin.x,
      y: origin.y,
      layerColor,
      layerTag,
      groupTag: highest.groupTag,
      zOrder: highest.zOrder,
      sourceId: sources.length === 1 ? lowest.id : undefined,
      isFill: sources.some(source => source.isFill),
    });
    return path?.isVaild() ? path : null;
  }

  /** Each element becomes a path of its own; the paths are selected. */
  toPath(
    this: QCanvas,
    query: ElementQuery = 'selected',
    { willRecord = true, type }: ConversionOptions & { type?: string } = {},
  ): SceneElement[] | null {
    const sources = this.getViewportDisplayObjects(query)
      .filter(element => !type || element.type === type)
      .sort(ascending);
    const pairs = sources.flatMap(source => {
      const { groupTag: _groupTag, ...json } = pickInheritableAttributes(source, 'outline');
      const path = this.buildCompoundPath([source], json);
      return path ? [{ source, path }] : [];
    });
    if (!pairs.length) return null;
    const paths = pairs.map(({ path }) => path);
    this.replaceElements(
      pairs.map(({ source }) => source),
      paths,
      { type: OPERATION_TYPE.RELEASE_COMPOUND_PATH, autoSelected: true, willRecord },
    );
    return paths;
  }

  releaseObject(
    this: QCanvas,
    elements: readonly SceneElement[],
    splitter: Splitter,
    { autoSelected = true, willRecord = true, json }: ConversionOptions = {},
  ): SceneElement[] {
    const parts = elements.flatMap(element => {
      const { groupTag, ...attributes } = pickInheritableAttributes(element, 'part');
      if (isGrouped(element)) attributes.groupTag = groupTag;
      return splitter(element, { ...attributes, sourceId: element.id, ...json }, this.viewport);
    });
    if (!parts.length) return [];
    this.replaceElements(elements, parts, {
      type: OPERATION_TYPE.RELEASE_COMPOUND_PATH,
      autoSelected,
      willRecord,
    });
    return parts;
  }

  /** What takes the place of a selected group is selected as one, too, unless others have stayed in that. */
  selectInPlaceOf(this: QCanvas, added: SceneElement[], formerTags: readonly string[]): void {
    this.executeSelect(
      added,
      this.wholeGroupsIn(added).filter(tag => formerTags.includes(tag)),
    );
  }

  /** Puts new elements in the place of others, as one step. */
  replaceElements(
    this: QCanvas,
    sources: readonly SceneElement[],
    added: SceneElement[],
    { type, autoSelected, willRecord }: { type: string; autoSelected: boolean; willRecord: boolean },
  ): void {
    const prevSelectedIDs = this.transformer.selectedIDs;
    const prevSelectedGroupTags = [...this.selectedGroupTags];
    const removeIDs = idsOf(sources);
    const addIDs = idsOf(added);
    const actionTag = this.generatorRecordId();
    this.sendOperationMessage(type, { addIDs, removeIDs }, 'before', actionTag);
    this.removeElements(removeIDs);
    for (const element of added) this.addToDisplayLayer(element, { autoSelected: false, ignoreUpdateZOrder: true });
    this.refreshDisplaysAttr(added);
    this.refreshDisplayListZOrder();
    // Parts of one element came with its number; undo needs one for each.
    this.renumber(this.getInteractiveElements());
    if (autoSelected) this.selectInPlaceOf(added, prevSelectedGroupTags);
    this.sendOperationMessage(type, { addIDs, removeIDs }, 'after', actionTag);
    if (willRecord)
      this.recordOperationLogWithProps(
        added,
        { prevSelectedIDs, nextSelectedIDs: addIDs, prevSelectedGroupTags },
        { type, actionTag, effectData: { removeIDs } },
      );
  }
}

function realPoints(element: SceneElement, viewport: SceneNode): PointLike[][] {
  return (element as { getRealPoints?(container: SceneNode): PointLike[][] }).getRealPoints?.(viewport) ?? [];
}

/** A difference looks like the shape that is cut; anything else is filled when one of its parts was. */
function isResultFilled(op: string, elements: readonly SceneElement[]): boolean {
  const sorted = [...elements].sort(ascending);
  if (op === BOOL_OP.DIFFERENCE) return !!sorted[0]?.isFill;
  if (op === BOOL_OP.REVERSE_DIFFERENCE) return !!sorted.at(-1)?.isFill;
  return sorted.some(element => element.isFill);
}
