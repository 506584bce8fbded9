/*
 * Measures the selected elements into one oriented box and redraws what surrounds it: element
 * outlines, outer frame, handles and hit zones. A new selection or rotation is measured into
 * groupBounds, then draw projects the box's corners to local coordinates, stores them in
 * handleAnchors and moves the handles there. These two and the option flags are shared by the
 * drawing steps, so a step may rely on what an earlier one has placed. Options and several setters
 * just store values, which show at the next draw.
 */
import { Matrix, type MatrixLike } from '@/geometry/matrix';
import { Point, type PointLike } from '@/geometry/point';
import type { BoundsLike, GroupMap, SceneElement } from '../../contracts';
import { SceneNode } from '../../scene';
import {
  DEFAULT_HANDLE_STYLE,
  DEFAULT_WIREFRAME_STYLE,
  FRAME_DEFAULTS,
  HANDLE_DIRECTIONS,
  HANDLE_NAMES,
  ROTATION_ZONES,
  type HandleName,
  type HandleStyle,
} from './handle-table';
import { ElementOutlines } from './element-outlines';
import { boxAnchors, crowdedHandles } from './handle-places';
import { calculateGroupOrientedBounds, calculateOrientedBounds } from './measure';
import { OrientedBounds } from './oriented-bounds';
import type { TransformerHandle } from './transformer-handle';
import type { TransformerOptions } from './transformer-options';
import { INVISIBLE, sharpPoint, TransformerWireframe } from './transformer-wireframe';

/** Options that are the frame's own properties. */
const PLAIN_OPTIONS = [
  'boundingBoxes',
  'group',
  'boxRotationTolerance',
  'boxScalingTolerance',
  'centeredScaling',
  'lockAspectRatio',
  'rotationSnaps',
  'rotationSnapTolerance',
  'skewRadius',
  'skewSnaps',
  'skewSnapTolerance',
  'boxRotationEnabled',
  'boxScalingEnabled',
  'transientGroupTilt',
  'movableArea',
  'stage',
  'wireframeStyle',
  'showRotatorLine',
  'handleEnabled',
  'wireframeEnabled',
  'outWireframeEnabled',
  'translateEnabled',
] as const;

/** How the frame around the selected elements looks: its outlines, its handles, and where they stand. */
export class TransformerFrame extends SceneNode {
  group: SceneElement[] = [];
  selectedGroupTags: string[] = [];
  groupMap: GroupMap = {};

  /**
   * 'all' outlines each element, 'none' gives the lines zero thickness, and another value leaves
   * out the element outlines but keeps the thickness.
   */
  boundingBoxes = 'all';
  boxRotationEnabled = false;
  boxRotationTolerance = FRAME_DEFAULTS.boxRotationTolerance;
  boxScalingEnabled = false;
  boxScalingTolerance = FRAME_DEFAULTS.boxScalingTolerance;
  centeredScaling = false;
  cursors: Record<string, string> = { default: 'move' };
  lockAspectRatio = false;
  rotationSnaps = FRAME_DEFAULTS.rotationSnaps;
  rotationSnapTolerance = FRAME_DEFAULTS.rotationSnapTolerance;
  skewRadius = FRAME_DEFAULTS.skewRadius;
  skewSnaps = FRAME_DEFAULTS.skewSnaps;
  skewSnapTolerance = FRAME_DEFAULTS.skewSnapTolerance;
  transientGroupTilt = true;
  translateEnabled = true;
  movableArea: BoundsLike | null = null;
  showRotatorLine = false;
  /**
   * While this is false, drawHandles hides the handles and returns before it places an anchor.
   */
  handleEnabled = false;
  outWireframeEnabled = false;
  defaultHandleMode = 'custom';
  handleModes: NonNullable<TransformerOptions['handleModes']> = {};
  /** Global pixels; 0 is no limit. */
  limitSize = { width: 0, height: 0 };
  /** The node whose pointer moves are followed during a drag. */
  stage: SceneNode | null = null;

  readonly wireframe = this.addChild(new TransformerWireframe(this));
  /**
   * Needs the wireframe from the field above, so the order of the two matters. Index 0 puts the
   * outlines below the scaling strips that the wireframe's constructor has already added.
   */
  readonly #outlines = this.wireframe.addChildAt(new ElementOutlines(point => this.projectToLocal(point)), 0);
  /**
   * Starts empty. The loops go by the entries present, so a frame need not have a handle for every
   * name.
   */
  readonly handles = {} as Record<HandleName, TransformerHandle>;
  /**
   * #placeHandles looks up an anchor by handle name, so a name used in handles needs a point here.
   */
  readonly handleAnchors: Record<string, PointLike> = Object.fromEntries(
    [...HANDLE_NAMES, 'rotator', 'skewHorizontal', 'skewVertical', ...ROTATION_ZONES].map(name => [name, new Point()]),
  );
  readonly projectionTransform = new Matrix();
  readonly groupBounds = new OrientedBounds();

  /** Where the skew handles stand, as angles. */
  protected skewX = 0;
  protected skewY = 0;

  #handleMode = this.defaultHandleMode;
  #handleStyle: HandleStyle = DEFAULT_HANDLE_STYLE;
  #wireframeStyle = DEFAULT_WIREFRAME_STYLE;
  #rotateEnabled = true;
  #scaleEnabled = true;
  #skewEnabled = false;
  #enabledHandles: string[] | null = null;

  constructor(options: TransformerOptions) {
    super();
    this.interactive = this.wireframe.interactive = true;
    // Comes before the options are taken, so that an option can still switch the wireframe on.
    this.wireframe.wireframeEnabled = false;
    this.cursor = this.cursors.default;
    // A mode is filled in because #take returns before it builds the modes and the handle style
    // when it gets none.
    this.#take({ ...options, defaultHandleMode: options.defaultHandleMode ?? this.defaultHandleMode });
  }

  updateOptions(options: TransformerOptions): void {
    this.#take(options);
  }

  #take(options: TransformerOptions): void {
    if (options.cursors) {
      // The default cursor stays 'move' unless the given cursors replace it.
      this.cursors = { default: 'move', ...options.cursors };
      this.cursor = this.cursors.default;
    }
    // Object.assign goes through setters, so wireframeStyle is merged with its defaults here. An
    // undefined option keeps the present value, while null is assigned: it clears movableArea.
    for (const key of PLAIN_OPTIONS) if (options[key] !== undefined) Object.assign(this, { [key]: options[key] });
    // These three flags go past their setters, so the visibility of the handles does not follow
    // until the next draw.
    this.#rotateEnabled = options.rotateEnabled ?? this.#rotateEnabled;
    this.#scaleEnabled = options.scaleEnabled ?? this.#scaleEnabled;
    this.#skewEnabled = options.skewEnabled ?? this.#skewEnabled;
    // An update without defaultHandleMode keeps the current mode, modes and style; handleModes
    // given alone has no effect.
    if (options.defaultHandleMode === undefined) return;
    this.defaultHandleMode = this.#handleMode = options.defaultHandleMode;
    this.handleModes = options.handleModes ?? {};
    this.#handleStyle = { ...DEFAULT_HANDLE_STYLE, ...this.handleModes[this.#handleMode]?.handleStyle };
  }

  // ---- selection and settings

  setSelection(elements: SceneElement[]): void {
    // Compares the array itself, not its contents: after changing the same array in place, call
    // updateGroupBounds instead.
    if (elements === this.group) return;
    this.group = elements;
    // A new selection starts with an upright box, whatever rotation the last one had.
    this.updateGroupBounds(0);
  }

  /**
   * Stores the tags and the map without measuring or drawing.
   */
  setGroupSelection(tags: string[], groupMap: GroupMap): void {
    this.selectedGroupTags = tags;
    this.groupMap = groupMap;
  }

  get rotateEnabled() {
    return this.#rotateEnabled;
  }
  /**
   * Changes visibility but not position: the rotator's anchor is computed in drawHandles, and only
   * while this flag is on.
   */
  set rotateEnabled(value: boolean) {
    if (value === this.#rotateEnabled) return;
    this.#rotateEnabled = value;
    this.#showByFlags();
  }

  get scaleEnabled() {
    return this.#scaleEnabled;
  }
  set scaleEnabled(value: boolean) {
    if (value === this.#scaleEnabled) return;
    this.#scaleEnabled = value;
    this.#showByFlags();
  }

  get skewEnabled() {
    return this.#skewEnabled;
  }
  set skewEnabled(value: boolean) {
    if (value === this.#skewEnabled) return;
    this.#skewEnabled = value;
    this.#showByFlags();
  }

  /** Handles to show instead of those that the flags allow. */
  get enabledHandles() {
    return this.#enabledHandles;
  }
  /**
   * Passing null goes back to the flags. A list shows the named handles and hides the others, even
   * those whose flag is on.
   */
  set enabledHandles(names: string[] | null) {
    if (!names && !this.#enabledHandles) return;
    this.#enabledHandles = names;
    if (!names) this.#showByFlags();
    else for (const [name, handle] of Object.entries(this.handles)) handle.visible = names.includes(name);
  }

  #showByFlags(): void {
    // An explicit list of handles takes precedence, so a changed flag leaves the visible handles
    // alone while one is set.
    if (!this.group.length) this.hideAllHandles();
    else if (!this.#enabledHandles) for (const name of Object.keys(this.handles)) this.showHandle(name);
  }

  get wireframeEnabled() {
    return this.wireframe.wireframeEnabled;
  }
  set wireframeEnabled(value: boolean) {
    this.wireframe.wireframeEnabled = value;
  }

  get wireframeStyle(): { color?: number; thickness?: number } {
    return this.#wireframeStyle;
  }
  /**
   * Merges with the defaults, not with the current style: a style of just a colour brings back the
   * default thickness.
   */
  set wireframeStyle(style: { color?: number; thickness?: number }) {
    this.#wireframeStyle = { ...DEFAULT_WIREFRAME_STYLE, ...style };
  }

  get handleStyle(): HandleStyle {
    return this.#handleStyle;
  }
  set handleStyle(style: Partial<HandleStyle>) {
    this.#handleStyle = { ...DEFAULT_HANDLE_STYLE, ...style };
    // Each handle gets the partial style and merges it with the same defaults, so frame and
    // handles end up with equal settings.
    for (const handle of Object.values(this.handles)) handle.style = style;
  }

  get handleMode(): string {
    return this.#handleMode;
  }

  changeMode(mode: string): void {
    if (mode === this.#handleMode) return;
    // An unknown mode keeps the old one, yet the frame is still measured and drawn. To reach
    // 'lock' this way, handleModes needs an entry for it.
    const config = this.handleModes[mode];
    if (config) {
      this.#handleMode = mode;
      this.handleStyle = config.handleStyle ?? {};
    }
    this.updateGroupBounds();
  }

  /** Switches the handles that show a state, such as a closed lock. */
  onUpdateState(state: Record<string, unknown>): void {
    // A key that is absent from the state leaves its component as it was, while one that is
    // present with a falsy value switches it off.
    for (const attributes of Object.values(this.#handleStyle.shapeAttrs ?? {}))
      if (attributes?.component && attributes.bindAttrKey && attributes.bindAttrKey in state)
        attributes.component.isActive = Boolean(state[attributes.bindAttrKey]);
  }

  setMovableArea(area: BoundsLike): void {
    this.movableArea = area;
  }
  clearMovableArea(): void {
    this.movableArea = null;
  }

  // ---- measuring and drawing

  /** The selection's box in the viewport's units. */
  get worldGroupBounds(): BoundsLike {
    throw new Error('you need to implement worldGroupBounds if you want to use movableArea');
  }

  /**
   * Returns the live object, not a copy: a later moveGroupBounds changes what the caller holds.
   */
  getGroupBounds(update = false): OrientedBounds {
    if (update) this.#measure();
    return this.groupBounds;
  }

  /**
   * An undefined rotation keeps the last one, which lets updateGroupBounds() measure again without
   * straightening a turned box.
   */
  #measure(rotation = this.groupBounds.rotation): void {
    calculateGroupOrientedBounds(this.group, rotation, this.groupBounds);
  }

  updateGroupBounds(rotation?: number): void {
    this.#measure(rotation);
    this.draw();
  }

  /** Without the outlines of the single elements: enough while a drag goes on. */
  updateGroupBoundsNoDrawWireframe(rotation?: number): void {
    this.#measure(rotation);
    this.draw(false);
  }

  /** All elements were moved by this way. */
  moveGroupBounds({ tx, ty }: Pick<MatrixLike, 'tx' | 'ty'>): void {
    // Shifts the box instead of measuring the elements again, so the way must be in the same units
    // as groupBounds.
    this.groupBounds.innerBounds.x += tx;
    this.groupBounds.innerBounds.y += ty;
    this.draw(false);
  }

  updateGroupboundsRotation(degrees: number): void {
    // Callers give degrees, while the bounds work in radians: 90 becomes about 1.571.
    this.updateGroupBounds((degrees * Math.PI) / 180);
  }

  /**
   * Without an out argument each call makes a new Point, so corners projected one after another do
   * not overwrite each other.
   */
  projectToLocal(point: PointLike, out: PointLike = new Point()): PointLike {
    return this.worldTransform.applyInverse(this.projectionTransform.applyInverse(point), out);
  }

  resetWireframe(): void {
    this.wireframe.clear();
    this.#outlines.show([]);
    this.wireframe.position.set(0, 0);
    this.wireframe.rotation = 0;
    const { color, thickness } = this.#wireframeStyle;
    this.wireframe.lineStyle(this.boundingBoxes === 'none' ? 0 : thickness, color);
    // The nearly transparent fill lets the inside of the drawn boxes take the pointer for moving.
    // Without translation there is no fill.
    if (this.translateEnabled) this.wireframe.beginFill(0xffffff, INVISIBLE);
    else this.wireframe.endFill();
  }

  drawAllDisplaysWireframe(): void {
    if (this.boundingBoxes !== 'all') return;
    // drawBounds checks wireframeEnabled itself, so this branch need not; the outlines below have
    // to be guarded here.
    if (!this.outWireframeEnabled)
      for (const element of this.group) this.wireframe.drawBounds(calculateOrientedBounds(element));
    else if (this.wireframeEnabled) this.#outlines.show(this.group, this.#wireframeStyle);
  }

  /**
   * The reset empties the element outlines too, so draw(false) leaves them away until the next
   * full draw.
   */
  draw(withElements = true): void {
    this.resetWireframe();
    const { wireframe, groupBounds } = this;
    if (!this.group.length) {
      this.hideAllHandles();
      return;
    }
    if (withElements) this.drawAllDisplaysWireframe();
    if (this.outWireframeEnabled) {
      // The grip comes before the visible frame and uses the fill that resetWireframe began.
      if (this.translateEnabled) wireframe.drawGrip(groupBounds);
      wireframe.drawBounds(groupBounds);
    }
    // A locked frame keeps its outlines but gets neither handles nor rotation and scaling zones.
    if (this.#handleMode === 'lock') {
      this.hideAllHandles();
      this.cursor = 'default';
      return;
    }
    // Has to run before the rotation zones, which are drawn around the corner anchors that it
    // places.
    this.drawHandles(groupBounds);
    if (this.boxRotationEnabled) {
      wireframe.lineStyle(0).beginFill(0xffffff, INVISIBLE);
      wireframe.drawBoxRotationTolerance();
    }
    if (this.boxScalingEnabled) wireframe.drawBoxScalingTolerance(groupBounds);
  }

  hideAllHandles(): void {
    for (const handle of Object.values(this.handles)) handle.visible = false;
  }

  showHandle(name: string): void {
    const handle = this.handles[name as HandleName];
    // The name must be a key of handles, or setting visible throws. The warning is for a handle
    // that exists under a name without a rule.
    if (name === 'skewHorizontal' || name === 'skewVertical') handle.visible = this.#skewEnabled;
    else if (name === 'rotator') handle.visible = this.#rotateEnabled;
    else if (name === 'middleCenter') handle.visible = this.translateEnabled;
    else if (name in HANDLE_DIRECTIONS) handle.visible = this.#scaleEnabled;
    else console.warn('This handle has no configuration:', name);
  }

  drawHandles(bounds: OrientedBounds): void {
    if (!this.handleEnabled || !this.group.length) return this.hideAllHandles();
    const [topLeft, topRight, bottomRight, bottomLeft] = this.#placeBoxAnchors(bounds);
    const put = (name: string, { x, y }: PointLike) => {
      this.handleAnchors[name].x = x;
      this.handleAnchors[name].y = y;
    };
    // The hull runs clockwise from the top left, but ROTATION_ZONES is paired with the two top
    // corners and then the two bottom ones, so the last two are swapped.
    if (this.boxRotationEnabled)
      [topLeft, topRight, bottomLeft, bottomRight].forEach((corner, i) => put(ROTATION_ZONES[i], corner));
    if (this.#rotateEnabled) {
      const middle = this.handleAnchors.topCenter;
      const distance = this.#handleStyle.rotatorDistance ?? 32;
      // Up is a quarter turn back from the box's own x axis, as y grows downwards. At rotation 0
      // and distance 32 the rotator stands 32 above the top centre; at 90 degrees it stands 32 to
      // its right.
      const up = bounds.rotation - Math.PI / 2;
      const rotator = { x: middle.x + Math.cos(up) * distance, y: middle.y + Math.sin(up) * distance };
      if (this.showRotatorLine) this.wireframe.moveTo(middle.x, middle.y).lineTo(rotator.x, rotator.y).finishPath();
      put('rotator', rotator);
    }
    if (this.#skewEnabled) this.#placeSkewHandles(bounds, put);
    this.#placeHandles(bounds, true);
  }

  /** As `drawHandles`, but the handles stay upright; for a frame that is drawn dashed. */
  drawDashedHandles(bounds: OrientedBounds): void {
    this.#placeBoxAnchors(bounds);
    this.#placeHandles(bounds, false);
  }

  #placeBoxAnchors(bounds: OrientedBounds): PointLike[] {
    const hull = bounds.hull.map(corner => this.projectToLocal(corner));
    Object.assign(this.handleAnchors, boxAnchors(hull));
    return hull;
  }

  /**
   * The reverse of skewTowards: with both angles at 0, the horizontal handle stands one radius
   * right of the centre and the vertical one a radius below it. The places are computed in the
   * bounds' units and projected afterwards.
   */
  #placeSkewHandles(bounds: OrientedBounds, put: (name: string, point: PointLike) => void): void {
    const { center } = bounds;
    const r = this.skewRadius;
    const horizontal = { x: center.x + r * Math.cos(this.skewX), y: center.y + r * Math.sin(this.skewX) };
    const vertical = { x: center.x - r * Math.sin(this.skewY), y: center.y + r * Math.cos(this.skewY) };
    const middle = this.projectToLocal(center);
    const { color, thickness } = this.#wireframeStyle;
    this.wireframe.lineStyle(thickness, color);
    for (const [name, point] of [
      ['skewHorizontal', horizontal],
      ['skewVertical', vertical],
    ] as const) {
      const local = this.projectToLocal(point);
      put(name, local);
      this.wireframe.moveTo(middle.x, middle.y).lineTo(local.x, local.y).finishPath();
    }
    this.wireframe.beginFill(color).drawCircle(middle.x, middle.y, thickness * 2);
    // Puts the invisible fill back, so that shapes drawn later do not get the centre dot's colour.
    this.wireframe.beginFill(0xffffff, INVISIBLE);
  }

  #placeHandles(bounds: OrientedBounds, turned: boolean): void {
    const { innerBounds, rotation } = bounds;
    const { minSize = 0, keepHandles = [] } = this.#handleStyle;
    // One short side is enough: with minSize 20, a box of 100 by 12 is small. A minSize of 0 turns
    // the check off.
    const isSmall = minSize > 0 && (innerBounds.width < minSize || innerBounds.height < minSize);
    const crowded = crowdedHandles(innerBounds, this.#handleStyle.radius);
    for (const [name, handle] of Object.entries(this.handles)) {
      if (isSmall && !keepHandles.includes(name)) {
        // Ends a running drag before the handle disappears, so that its commit is still called.
        if (handle.visible) handle.reset();
        handle.visible = false;
      } else this.showHandle(name);
      // A pressed handle stays, or it would vanish under the pointer when a drag makes the box
      // narrow.
      if (crowded.includes(name) && !handle.isPressed) handle.visible = false;
      // Skew handles turn with their own angle, the others with the box.
      if (turned)
        handle.rotation = name === 'skewHorizontal' ? this.skewX : name === 'skewVertical' ? this.skewY : rotation;
      handle.position.copyFrom(sharpPoint(this.handleAnchors[name], bounds));
    }
  }
}
