/*
 * Provides a tool set that the canvas can run on without drawing. The viewport holds the layers
 * and answers queries about elements, and the transformer reads its elements from that viewport,
 * keeps the selection and announces changes as events. Both measure with the same upright boxes in
 * global coordinates and convert to viewport coordinates where needed. Many other methods do
 * nothing or return a fixed answer, so code that calls them runs on without any effect. The last
 * object binds these classes to the names of the contract.
 */
import EventEmitter from 'eventemitter3';
import { nanoid } from 'nanoid';
import { Matrix } from '@/geometry/matrix';
import { Rectangle } from '@/geometry/rectangle';
import type {
  CanvasToolSet,
  GroupMap,
  InteractiveElementOptions,
  OrientedBoundsLike,
  SceneElement,
  Sides,
  ViewportOptions,
} from '../../contracts';
import { SceneInteraction, SceneNode } from '../../scene';
import { interactiveParts } from '../display-layer';

/** Small stand-ins for the canvas's tools: they keep the contract, measure upright boxes and draw nothing. */

function boxOf(elements: readonly SceneNode[]): Rectangle {
  // These boxes are in global coordinates, which is why callers convert points with toGlobal and
  // results with toLocal.
  const boxes = elements.map(element => element.getBounds());
  // The first box is cloned so that enlarging the union can't alter a rectangle that its element
  // may still hold. An empty list gives a fresh default rectangle.
  return boxes.slice(1).reduce((all, box) => all.enlarge(box), boxes[0]?.clone() ?? new Rectangle());
}

/**
 * The rotation is 0 even for turned elements: their corners are those of the enclosing upright
 * box.
 */
function uprightBounds(elements: readonly SceneNode[]): OrientedBoundsLike {
  const innerBounds = boxOf(elements);
  const { left, right, top, bottom, center } = innerBounds;
  return {
    innerBounds,
    rotation: 0,
    center,
    topLeft: { x: left, y: top },
    topRight: { x: right, y: top },
    bottomRight: { x: right, y: bottom },
    bottomLeft: { x: left, y: bottom },
    contains: ({ x, y }) => innerBounds.contains(x, y),
  };
}

/**
 * Keeps zoom and position in its own node transform, so toLocal and toGlobal convert between work
 * area and screen with no further bookkeeping.
 */
class Viewport extends SceneNode {
  screenWidth: number;
  screenHeight: number;
  worldWidth: number;
  worldHeight: number;
  worldPadding: Sides = { top: 0, right: 0, bottom: 0, left: 0 };
  minScale: number;
  maxScale: number;
  isDragMode = false;
  pause = false;
  tempLayer: SceneNode | null = null;
  backgroundSprite: SceneNode | null = null;
  /**
   * Added before displayLayer and so placed beneath it. Both initialisers run right after super(),
   * which lets the constructor already use the layers.
   */
  readonly bgLayer = this.addChild(new SceneNode());
  readonly displayLayer = this.addChild(new SceneNode());

  constructor(options: ViewportOptions) {
    super();
    this.interactive = true;
    // Accepts every point, so pointer events also reach the viewport where no element lies.
    this.hitArea = { contains: () => true };
    this.screenWidth = options.screenWidth;
    this.screenHeight = options.screenHeight;
    this.worldWidth = options.worldWidth ?? 400;
    this.worldHeight = options.worldHeight ?? 300;
    this.minScale = options.minScale ?? 0.25;
    this.maxScale = options.maxScale ?? 10;
    this.displayLayer.sortableChildren = true;
  }
  /**
   * Reads one axis only; this holds for both as long as the scale is set uniformly, as setZoom
   * does.
   */
  get scaled() {
    return this.scale.x;
  }
  get worldContentWidth() {
    return this.worldWidth;
  }
  get worldContentHeight() {
    return this.worldHeight;
  }
  set displayLayerVisible(visible: boolean) {
    this.displayLayer.visible = visible;
  }
  setZoom(scaled: number) {
    this.scale.set(scaled);
  }
  updateViewportConfig() {}
  /**
   * Sides that aren't passed go back to 0 instead of keeping their value: top 5 followed by left 3
   * leaves top at 0.
   */
  setWorldPadding(padding: Partial<Sides> = {}) {
    this.worldPadding = { top: 0, right: 0, bottom: 0, left: 0, ...padding };
  }
  resize(screenWidth: number, screenHeight: number, worldWidth: number, worldHeight: number) {
    Object.assign(this, { screenWidth, screenHeight, worldWidth, worldHeight });
  }
  isPointInView() {
    return true;
  }
  getGroupBounds(elements: SceneElement[]) {
    return boxOf(elements);
  }
  align() {}
  focusDisplay() {}
  updatePosition(x: number, y: number) {
    this.position.set(x, y);
  }
  toWheelMode() {}
  toDragMode() {}
  updateCursor(cursor: string) {
    this.cursor = cursor;
  }
  addToLayer<T extends SceneNode>(element: T) {
    return this.displayLayer.addChild(element);
  }
  addToContainer(node: SceneNode, name?: string) {
    const layers: Record<string, SceneNode | null> = {
      bgLayer: this.bgLayer,
      displayLayer: this.displayLayer,
      tempLayer: this.tempLayer,
    };
    // Without a name, with an unknown one, or while tempLayer is still null, the node lands
    // directly on the viewport.
    (layers[name ?? ''] ?? this).addChild(node);
  }
  getContainer(scope?: string) {
    // Any other scope means the display layer. The temporary layer has to be set before it is
    // asked for.
    return scope === 'tempLayer' ? this.tempLayer! : this.displayLayer;
  }
  clearLayer() {
    // The loop runs over a filtered copy, so destroying elements doesn't disturb it.
    for (const element of this.getInteractiveElements()) element.destroy();
  }
  updateInteractivedDisplay(attributes: object) {
    for (const element of this.getInteractiveElements()) element.parseJSON(attributes);
  }
  getInteractiveElements(options: InteractiveElementOptions = {}) {
    const { scope, ids, excludeIds, excludeHidden, excludeLock } = options;
    // All conditions must hold. Leaving out ids lets every element through, while an empty list
    // lets none through.
    return interactiveParts(this.getContainer(scope as string)).filter(
      ({ id, visible, enableTransform }) =>
        (!ids || ids.includes(id)) &&
        !excludeIds?.includes(id) &&
        (!excludeHidden || visible) &&
        (!excludeLock || enableTransform),
    );
  }
  getPointClickElements({ x, y }: { x: number; y: number }, candidates = this.getInteractiveElements()) {
    // The point arrives in viewport coordinates: at zoom 2 with no offset, 10, 10 is tested as 20,
    // 20. A hit in the bounding box counts, even beside the visible shape.
    const global = this.toGlobal({ x, y });
    return candidates.filter(element => element.getBounds().contains(global.x, global.y));
  }
  getRegionalElements(
    start: { x: number; y: number },
    end: { x: number; y: number },
    candidates = this.getInteractiveElements(),
  ) {
    const [from, to] = [this.toGlobal(start), this.toGlobal(end)];
    // The two corners may come in any order: at zoom 1 without an offset, from 30, 20 to 10, 5
    // gives an area at 10, 5 that is 20 by 15.
    const area = { x: Math.min(from.x, to.x), y: Math.min(from.y, to.y) };
    const size = { width: Math.abs(to.x - from.x), height: Math.abs(to.y - from.y) };
    return candidates.filter(element => element.getBounds().intersects({ ...area, ...size }));
  }
  isOutSide() {
    return false;
  }
  updateBackgroundImage() {}
  destroyBackgroundImage() {}
  setLocalBackgroundImage() {}
  updateLocalBackgroundImage() {}
  setLocalBackdropVisible() {}
  /**
   * Returns a function, so callers can invoke the result as a clean-up.
   */
  setupAssistantEle() {
    return () => {};
  }
}

/**
 * Holds the selection in one private list. Replacing it goes through the setter, so listeners hear
 * of it whichever way it came about.
 */
class Transformer extends SceneNode {
  #selected: SceneElement[] = [];
  enableEmit = true;
  enableDBClick = true;
  isPointDown = false;
  pointerId: number | null = null;
  isTranslateChange = false;
  defaultHandleMode = 'pixi';
  mode = 'pixi';
  rotateEnabled = true;
  translateEnabled = true;
  handleEnabled = true;
  wireframeEnabled = true;
  outWireframeEnabled = true;
  wireframeStyle = {};
  groupTags: string[] = [];

  constructor(readonly viewport: SceneNode & { getInteractiveElements(): SceneElement[] }) {
    super();
    this.interactive = true;
    this.on('pointerdown', event => (this.pointerId = event.pointerId));
  }
  get selected() {
    return this.#selected;
  }
  /**
   * The list is stored as it is, not copied, and SELECT follows on every assignment, even of the
   * same elements. Listeners already see the new selection.
   */
  set selected(elements: SceneElement[]) {
    this.#selected = elements;
    this.emit('SELECT');
  }
  get selectedIDs() {
    return this.#selected.map(({ id }) => id);
  }
  /**
   * The result follows the viewport's order, not that of the ids, and ids without an element are
   * dropped.
   */
  set selectedIDs(ids: string[]) {
    this.selected = this.viewport.getInteractiveElements().filter(({ id }) => ids.includes(id));
  }
  get unSelected() {
    return this.viewport.getInteractiveElements().filter(element => !this.#selected.includes(element));
  }
  /**
   * Two opposite corners are enough to convert the box as long as the viewport isn't rotated.
   */
  get worldGroupBounds() {
    const { left, right, top, bottom } = boxOf(this.#selected);
    const from = this.viewport.toLocal({ x: left, y: top });
    const to = this.viewport.toLocal({ x: right, y: bottom });
    return { minX: from.x, minY: from.y, maxX: to.x, maxY: to.y };
  }
  get worldGroupBoundsCenter() {
    const { minX, minY, maxX, maxY } = this.worldGroupBounds;
    return { x: (minX + maxX) / 2, y: (minY + maxY) / 2 };
  }
  /**
   * The id is new on each read, so keep the returned record if the same group is needed twice.
   */
  get groupJSON() {
    const { minX, minY, maxX, maxY } = this.worldGroupBounds;
    return { id: nanoid(), type: 'GROUP', x: minX, y: minY, width: maxX - minX, height: maxY - minY, angle: 0 };
  }
  /**
   * An empty selection stays silent: no second SELECT is emitted.
   */
  clear() {
    if (this.#selected.length) this.selected = [];
  }
  endDrag() {}
  /**
   * Stores the tags only; the selected elements stay as they were.
   */
  setGroupSelection(groupTags: string[], _groupMap: GroupMap) {
    this.groupTags = groupTags;
  }
  getGroupBounds() {
    return uprightBounds(this.#selected);
  }
  updateGroupBounds() {}
  updateGroupboundsRotation() {}
  changeMode(mode: string) {
    this.mode = mode;
  }
  toggleEnableClearSelected() {}
  toggleEnableDBClick() {}
  setLimitSize() {}
  changeSelectLockRadio() {}
  /**
   * Locked elements stay in place, yet the event is emitted even if nothing moved. The deltas are
   * added in the coordinates of each element's parent.
   */
  translateSelected({ deltaX = 0, deltaY = 0 }) {
    for (const element of this.#selected.filter(({ enableTransform }) => enableTransform))
      element.position.set(element.x + deltaX, element.y + deltaY);
    this.emit('transformchange', 'matrix');
  }
  flipSelected() {}
  rotateSelected() {}
  updateGroupSize() {}
  updateGroupPosition() {}
  updateOptions() {}
}

class SelectionRectangle extends SceneNode {
  constructor() {
    super();
    this.visible = false;
  }
  start(point: { x: number; y: number }) {
    this.visible = true;
    this.position.set(point.x, point.y);
  }
  update() {}
  /**
   * Visibility doubles as the sign that a drag is running: an end without a start, or a second
   * end, emits nothing. Listeners get the start point, the end point and the event.
   */
  end(point: { x: number; y: number }, event?: unknown) {
    if (this.visible) this.emit('SELECT_VIEWPORT_ELEMENTS', { x: this.x, y: this.y }, point, event);
    this.done();
  }
  done() {
    this.visible = false;
  }
  toggleActive() {}
}

class CurveHandle extends SceneNode {
  group: SceneElement[] = [];
  init() {}
  mount(stage: SceneNode) {
    stage.addChild(this);
  }
}

class Stage extends SceneNode {
  bgContainer = this.addChild(new SceneNode());
  updateBg() {}
  clearBg() {}
  resize() {}
}

class Modes extends EventEmitter {
  #mode: string | undefined;
  curSubEditMode = undefined;
  curSubEditModeName: string | undefined = undefined;
  get curMode() {
    return this.#mode;
  }
  /**
   * The mode is stored before the event, which is sent even if the mode is the same and carries
   * the sub-mode set at that moment.
   */
  set curMode(mode: string | undefined) {
    this.#mode = mode;
    this.emit('MODE_CHANGE', { mode, subMode: this.curSubEditModeName });
  }
  willFinishWhenEditModeChange() {
    return true;
  }
  /**
   * Changes the name silently; the config enables everything whatever the name is.
   */
  updateSubEditMode(name?: string | null) {
    this.curSubEditModeName = name ?? undefined;
    const modeConfig = {
      enableAlign: true,
      enableBool: true,
      enableSelect: true,
      enableDisplayLayerInteractive: true,
    };
    return { modeConfig };
  }
  selectingElements() {}
  removeSelected() {}
}

class Interaction extends SceneInteraction {
  attach() {}
  detach() {}
  destroy() {}
}

class Arrays {
  temp: SceneElement[] = [];
  matrixResult: string[][] = [];
  descriptionResult: string[] = [];
  create() {
    return [];
  }
  appendToTemp(elements: SceneElement[]) {
    this.temp.push(...elements);
    return elements;
  }
  /**
   * Puts a new array in place, so a list that was read earlier keeps its elements.
   */
  clearTemp() {
    this.temp = [];
  }
  reset() {}
}

/**
 * The cast through Partial stops the compiler from demanding every tool of the contract, so a
 * newly added tool must be entered here by hand.
 */
export const toolDoubles = {
  CanvasInteractionManager: Interaction,
  CanvasStage: Stage,
  CanvasViewport: Viewport,
  SelectionTransformer: Transformer,
  SelectionRectangle,
  TextCurveHandle: CurveHandle,
  ModeManager: Modes,
  AlignController: class {
    execute() {
      return false;
    }
  },
  ArrayCreator: Arrays,
  calculateGroupOrientedBounds: uprightBounds,
  resizeElementsToSize(_viewport, elements, { width, height }) {
    const box = boxOf(elements);
    // Scales about the top-left corner of the common box. With x 10 and width 20 resized to 40,
    // the right edge goes from 30 to 20, 40 and finally 50, while the left one stays at 10. A side
    // that isn't given keeps the factor 1.
    const matrix = new Matrix()
      .translate(-box.x, -box.y)
      .scale((width ?? box.width) / box.width, (height ?? box.height) / box.height)
      .translate(box.x, box.y);
    // The resize multiplies from the left because it acts in world coordinates, after each
    // element's own placement.
    for (const element of elements) element.setFromWorldMatrix(Matrix.product(matrix, element.worldTransform));
  },
} as Partial<CanvasToolSet> as CanvasToolSet;
