import { Matrix, type MatrixLike } from '@/geometry/matrix';
import { Point, type PointLike } from '@/geometry/point';
import { applyWorldMatrixToElements } from '@/geometry/transforms';
import type { BoundsLike, GroupMap, SceneElement } from '../../contracts';
import { SceneNode, type ScenePointerEvent, type SourcePointerEvent } from '../../scene';
import { isFarFrom, isRightButton, MoveFollower } from './drag';
import {
  DEFAULT_HANDLE_STYLE,
  DEFAULT_WIREFRAME_STYLE,
  FRAME_DEFAULTS,
  HANDLE_CURSORS,
  HANDLE_DIRECTIONS,
  HANDLE_NAMES,
  ROTATION_ZONES,
  type BoxHandleName,
  type HandleName,
  type HandleStyle,
} from './handle-table';
import { holdElements, type GestureSnapshot } from './gesture-snapshot';
import {
  calculateGroupOrientedBounds,
  calculateOrientedBounds,
  calculateScaleRatio,
  calculateTransformedCorners,
} from './measure';
import { OrientedBounds } from './oriented-bounds';
import { resizing } from './resizing';
import { rotating, turnTowards } from './rotating';
import { skewing, skewTowards, type SkewHandle } from './skewing';
import { TransformerHandle } from './transformer-handle';
import { INVISIBLE, sharpPoint, TransformerWireframe } from './transformer-wireframe';
import { keepInArea, translating } from './translating';

export type TransformType = 'none' | 'translate' | 'scale' | 'rotate' | 'skew';

export interface TransformerOptions {
  group?: SceneElement[];
  boundingBoxes?: string;
  boxRotationEnabled?: boolean;
  boxRotationTolerance?: number;
  boxScalingEnabled?: boolean;
  boxScalingTolerance?: number;
  centeredScaling?: boolean;
  cursors?: Record<string, string>;
  lockAspectRatio?: boolean;
  rotationSnaps?: number[];
  rotationSnapTolerance?: number;
  skewRadius?: number;
  skewSnaps?: number[];
  skewSnapTolerance?: number;
  rotateEnabled?: boolean;
  scaleEnabled?: boolean;
  skewEnabled?: boolean;
  translateEnabled?: boolean;
  transientGroupTilt?: boolean;
  movableArea?: BoundsLike | null;
  wireframeStyle?: { color?: number; thickness?: number };
  /** The node whose pointer moves are followed during a drag. */
  stage?: SceneNode | null;
  handleConstructor?: typeof TransformerHandle;
  defaultHandleMode?: string;
  handleModes?: Record<string, { handleStyle?: Partial<HandleStyle> }>;
  onPointerDown?: (event: SourcePointerEvent) => void;
  onPointerUp?: (event: SourcePointerEvent) => void;
  showRotatorLine?: boolean;
  handleEnabled?: boolean;
  wireframeEnabled?: boolean;
  outWireframeEnabled?: boolean;
}

/**
 * The frame around the selected elements: drags on it and its handles move, scale, turn and skew them. It measures and
 * transforms in screen coordinates; each element takes the result over as its own position, scale, skew and rotation.
 * Emits "transformchange" after every step and "transformcommit" at the end of a drag.
 */
export class Transformer extends SceneNode {
  static calculateScaleRatio = calculateScaleRatio;
  static calculateTransformedCorners = calculateTransformedCorners;
  static calculateOrientedBounds = calculateOrientedBounds;
  static calculateGroupOrientedBounds = calculateGroupOrientedBounds;

  group: SceneElement[];
  selectedGroupTags: string[] = [];
  groupMap: GroupMap = {};

  boundingBoxes: string;
  boxRotationEnabled: boolean;
  boxRotationTolerance: number;
  boxScalingEnabled: boolean;
  boxScalingTolerance: number;
  centeredScaling: boolean;
  cursors: Record<string, string>;
  lockAspectRatio: boolean;
  rotationSnaps: number[];
  rotationSnapTolerance: number;
  skewRadius: number;
  skewSnaps: number[];
  skewSnapTolerance: number;
  transientGroupTilt: boolean;
  movableArea: BoundsLike | null;
  showRotatorLine: boolean;
  handleEnabled: boolean;
  outWireframeEnabled: boolean;
  defaultHandleMode: string;
  handleModes: NonNullable<TransformerOptions['handleModes']>;
  /** Global pixels; 0 is no limit. */
  limitSize = { width: 0, height: 0 };
  stage: SceneNode | null;

  readonly wireframe: TransformerWireframe;
  readonly handles = {} as Record<HandleName, TransformerHandle>;
  readonly handleAnchors: Record<string, PointLike>;
  readonly projectionTransform = new Matrix();
  readonly groupBounds = new OrientedBounds();

  #handleMode: string;
  #handleStyle: HandleStyle;
  #wireframeStyle: typeof DEFAULT_WIREFRAME_STYLE;
  #rotateEnabled: boolean;
  #scaleEnabled: boolean;
  #skewEnabled: boolean;
  #translateEnabled: boolean;
  #enabledHandles: string[] | null = null;

  #skewX = 0;
  #skewY = 0;
  #transformType: TransformType = 'none';
  #pressed = false;
  #ignoring = false;
  /** In the drawing's units, so that it stays there when the view moves. */
  #pressedAt: PointLike = { x: 0, y: 0 };
  /** The part of the frame that was pressed, if it is one that scales or turns. */
  #zone: string | null = null;
  #gesture: GestureSnapshot | null = null;
  #bringBack: (() => void) | null = null;
  #heldBox: BoundsLike = { minX: 0, minY: 0, maxX: 0, maxY: 0 };
  #moveDelta = { x: 0, y: 0 };
  #shiftKey = false;
  #isTranslateChange = false;
  #appliedMatrix = new Matrix();
  #follower = new MoveFollower(event => this.onPointerMove(event));
  #options: TransformerOptions;

  constructor(options: TransformerOptions = {}) {
    super();
    this.#options = options;
    this.interactive = true;
    this.group = options.group ?? [];
    this.boundingBoxes = options.boundingBoxes ?? 'all';
    this.boxRotationEnabled = options.boxRotationEnabled === true;
    this.boxRotationTolerance = options.boxRotationTolerance || FRAME_DEFAULTS.boxRotationTolerance;
    this.boxScalingEnabled = options.boxScalingEnabled === true;
    this.boxScalingTolerance = options.boxScalingTolerance || FRAME_DEFAULTS.boxScalingTolerance;
    this.centeredScaling = options.centeredScaling ?? false;
    this.cursors = { default: 'move', ...options.cursors };
    this.lockAspectRatio = options.lockAspectRatio === true;
    this.rotationSnaps = options.rotationSnaps ?? FRAME_DEFAULTS.rotationSnaps;
    this.rotationSnapTolerance = options.rotationSnapTolerance ?? FRAME_DEFAULTS.rotationSnapTolerance;
    this.skewRadius = options.skewRadius || FRAME_DEFAULTS.skewRadius;
    this.skewSnaps = options.skewSnaps ?? FRAME_DEFAULTS.skewSnaps;
    this.skewSnapTolerance = options.skewSnapTolerance ?? FRAME_DEFAULTS.skewSnapTolerance;
    this.transientGroupTilt = options.transientGroupTilt ?? true;
    this.movableArea = options.movableArea ?? null;
    this.stage = options.stage ?? null;
    this.showRotatorLine = options.showRotatorLine ?? false;
    this.handleEnabled = options.handleEnabled ?? false;
    this.outWireframeEnabled = options.outWireframeEnabled ?? false;
    this.defaultHandleMode = options.defaultHandleMode ?? 'custom';
    this.handleModes = options.handleModes ?? {};
    this.#handleMode = this.defaultHandleMode;
    this.#handleStyle = { ...DEFAULT_HANDLE_STYLE, ...this.handleModes[this.#handleMode]?.handleStyle };
    this.#wireframeStyle = { ...DEFAULT_WIREFRAME_STYLE, ...options.wireframeStyle };
    this.#rotateEnabled = options.rotateEnabled !== false;
    this.#scaleEnabled = options.scaleEnabled !== false;
    this.#skewEnabled = options.skewEnabled === true;
    this.#translateEnabled = options.translateEnabled !== false;

    this.handleAnchors = Object.fromEntries(
      [...HANDLE_NAMES, 'rotator', 'skewHorizontal', 'skewVertical', ...ROTATION_ZONES].map(name => [
        name,
        new Point(),
      ]),
    );
    this.wireframe = this.addChild(new TransformerWireframe(this));
    this.wireframe.interactive = true;
    this.wireframe.wireframeEnabled = options.wireframeEnabled ?? false;
    this.#addHandles(options.handleConstructor ?? TransformerHandle);
    // A gesture reaches only the innermost node that was hit, whichever part of the frame that is.
    const boxHandles = HANDLE_NAMES.map(name => this.handles[name]);
    for (const part of [this.wireframe, ...this.wireframe.boxScalingHandles, ...boxHandles])
      part.on('DOUBLE_CLICK', (...gesture) => this.emit('DOUBLE_CLICK', ...gesture));
    this.cursor = this.cursors.default;

    this.on('pointerdown', (event: ScenePointerEvent) => this.onPointerDown(event));
    const onUp = (event: ScenePointerEvent) => this.onPointerUp(event);
    this.on('pointerup', onUp).on('pointerupoutside', onUp).on('pointercancel', onUp);
    this.updateGroupBounds();
  }

  #addHandles(Handle: typeof TransformerHandle): void {
    const add = (name: HandleName, step: (point: PointLike, event: ScenePointerEvent) => void, visible: boolean) => {
      const onStep = (point: PointLike, event: ScenePointerEvent) => {
        this.#shiftKey = event.shiftKey;
        step(point, event);
      };
      const commit = () => {
        this.#forget();
        this.commitGroup();
      };
      const handle = new Handle(this, name, this.#handleStyle, onStep, commit, HANDLE_CURSORS[name]);
      handle.visible = visible;
      this.handles[name] = this.addChild(handle);
      return handle;
    };
    const rotator = add(
      'rotator',
      point => this.rotateGroup('rotator', point, this.#begin('rotator')),
      this.#rotateEnabled,
    );
    rotator.name = 'rotator';
    for (const name of HANDLE_NAMES) {
      const handle: TransformerHandle = add(
        name,
        point => this.scaleGroup(handle.handle as BoxHandleName, point, this.#begin(handle.handle)),
        this.#scaleEnabled,
      );
      if (name === 'middleCenter') handle.interactive = handle.interactiveChildren = false;
    }
    for (const name of ['skewHorizontal', 'skewVertical'] as const)
      add(name, point => this.skewGroup(name, point, this.#begin(name)), this.#skewEnabled);
  }

  // ---- selection and settings

  setSelection(elements: SceneElement[]): void {
    if (elements === this.group) return;
    this.group = elements;
    this.updateGroupBounds(0);
  }

  setGroupSelection(tags: string[], groupMap: GroupMap): void {
    this.selectedGroupTags = tags;
    this.groupMap = groupMap;
  }

  get transformType(): TransformType {
    return this.#transformType;
  }
  get isTranslateChange(): boolean {
    return this.#isTranslateChange;
  }

  get translateEnabled() {
    return this.#translateEnabled;
  }
  set translateEnabled(value: boolean) {
    this.#translateEnabled = value;
  }

  get rotateEnabled() {
    return this.#rotateEnabled;
  }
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
  set enabledHandles(names: string[] | null) {
    if (!names && !this.#enabledHandles) return;
    this.#enabledHandles = names;
    if (!names) this.#showByFlags();
    else for (const [name, handle] of Object.entries(this.handles)) handle.visible = names.includes(name);
  }

  #showByFlags(): void {
    if (!this.#enabledHandles) for (const name of Object.keys(this.handles)) this.showHandle(name);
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
  set wireframeStyle(style: { color?: number; thickness?: number }) {
    this.#wireframeStyle = { ...DEFAULT_WIREFRAME_STYLE, ...style };
  }

  get handleStyle(): HandleStyle {
    return this.#handleStyle;
  }
  set handleStyle(style: Partial<HandleStyle>) {
    this.#handleStyle = { ...DEFAULT_HANDLE_STYLE, ...style };
    for (const handle of Object.values(this.handles)) handle.style = style;
  }

  get handleMode(): string {
    return this.#handleMode;
  }

  changeMode(mode: string): void {
    if (mode === this.#handleMode) return;
    const config = this.handleModes[mode];
    if (config) {
      this.#handleMode = mode;
      this.handleStyle = config.handleStyle ?? {};
    }
    this.updateGroupBounds();
  }

  /** Switches the handles that show a state, such as a closed lock. */
  onUpdateState(state: Record<string, unknown>): void {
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

  updateOptions(options: TransformerOptions): void {
    if (options.cursors) {
      this.cursors = { default: 'move', ...options.cursors };
      this.cursor = this.cursors.default;
    }
    const plain = [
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
      'wireframeStyle',
      'showRotatorLine',
      'handleEnabled',
      'wireframeEnabled',
      'outWireframeEnabled',
      'translateEnabled',
    ] as const;
    for (const key of plain) if (options[key] !== undefined) Object.assign(this, { [key]: options[key] });
    this.#rotateEnabled = options.rotateEnabled ?? this.#rotateEnabled;
    this.#scaleEnabled = options.scaleEnabled ?? this.#scaleEnabled;
    this.#skewEnabled = options.skewEnabled ?? this.#skewEnabled;
    if (options.defaultHandleMode !== undefined) {
      this.defaultHandleMode = this.#handleMode = options.defaultHandleMode;
      this.handleModes = options.handleModes ?? {};
      this.#handleStyle = { ...DEFAULT_HANDLE_STYLE, ...this.handleModes[this.#handleMode]?.handleStyle };
    }
  }

  // ---- measuring and drawing

  /** The selection's box in the viewport's units. */
  get worldGroupBounds(): BoundsLike {
    throw new Error('you need to implement worldGroupBounds if you want to use movableArea');
  }

  getGroupBounds(update = false): OrientedBounds {
    if (update) this.#measure();
    return this.groupBounds;
  }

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

  updateGroupboundsRotation(degrees: number): void {
    this.updateGroupBounds((degrees * Math.PI) / 180);
  }

  projectToLocal(point: PointLike, out: PointLike = new Point()): PointLike {
    return this.worldTransform.applyInverse(this.projectionTransform.applyInverse(point), out);
  }

  resetWireframe(): void {
    this.wireframe.clear();
    this.wireframe.position.set(0, 0);
    this.wireframe.rotation = 0;
    const { color, thickness } = this.#wireframeStyle;
    this.wireframe.lineStyle(this.boundingBoxes === 'none' ? 0 : thickness, color);
    if (this.#translateEnabled) this.wireframe.beginFill(0xffffff, INVISIBLE);
    else this.wireframe.endFill();
  }

  drawAllDisplaysWireframe(): void {
    if (this.boundingBoxes !== 'all') return;
    const all = this.group.map(element => calculateOrientedBounds(element));
    if (this.outWireframeEnabled) this.wireframe.drawOutlines(all);
    else for (const bounds of all) this.wireframe.drawBounds(bounds);
  }

  draw(withElements = true): void {
    this.resetWireframe();
    const { wireframe, groupBounds } = this;
    if (!this.group.length) {
      this.hideAllHandles();
      return;
    }
    if (withElements) this.drawAllDisplaysWireframe();
    if (this.outWireframeEnabled) {
      if (this.#translateEnabled) wireframe.drawGrip(groupBounds);
      wireframe.drawBounds(groupBounds);
    }
    if (this.#handleMode === 'lock') {
      this.hideAllHandles();
      this.cursor = 'default';
      return;
    }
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
    if (name === 'skewHorizontal' || name === 'skewVertical') handle.visible = this.#skewEnabled;
    else if (name === 'rotator') handle.visible = this.#rotateEnabled;
    else if (name === 'middleCenter') handle.visible = this.#translateEnabled;
    else if (name in HANDLE_DIRECTIONS) handle.visible = this.#scaleEnabled;
    else console.warn('[ 缺少对应配置 ]', name);
  }

  drawHandles(bounds: OrientedBounds): void {
    if (!this.handleEnabled) return;
    if (!this.group.length) return this.hideAllHandles();
    const [topLeft, topRight, bottomRight, bottomLeft] = this.#placeBoxAnchors(bounds);
    const put = (name: string, { x, y }: PointLike) => {
      this.handleAnchors[name].x = x;
      this.handleAnchors[name].y = y;
    };
    if (this.boxRotationEnabled)
      [topLeft, topRight, bottomLeft, bottomRight].forEach((corner, i) => put(ROTATION_ZONES[i], corner));
    if (this.#rotateEnabled) {
      const middle = this.handleAnchors.topCenter;
      const distance = this.#handleStyle.rotatorDistance ?? 32;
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
    const [topLeft, topRight, bottomRight, bottomLeft] = hull;
    const between = (a: PointLike, b: PointLike) => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });
    Object.assign(this.handleAnchors, {
      topLeft: { ...topLeft },
      topRight: { ...topRight },
      bottomLeft: { ...bottomLeft },
      bottomRight: { ...bottomRight },
      topCenter: between(topLeft, topRight),
      middleLeft: between(topLeft, bottomLeft),
      middleCenter: between(topLeft, bottomRight),
      middleRight: between(topRight, bottomRight),
      bottomCenter: between(bottomLeft, bottomRight),
    });
    return hull;
  }

  #placeSkewHandles(bounds: OrientedBounds, put: (name: string, point: PointLike) => void): void {
    const { center } = bounds;
    const r = this.skewRadius;
    const horizontal = { x: center.x + r * Math.cos(this.#skewX), y: center.y + r * Math.sin(this.#skewX) };
    const vertical = { x: center.x - r * Math.sin(this.#skewY), y: center.y + r * Math.cos(this.#skewY) };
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
    this.wireframe.beginFill(0xffffff, INVISIBLE);
  }

  /** Handles that would leave no room to grab a small selection, or a line, and move it. */
  #crowdedHandles({ width, height }: { width: number; height: number }): string[] {
    const { radius } = this.#handleStyle;
    const isThin = Math.min(width, height) < 1.5 * radius;
    const crowded: string[] = [];
    if (isThin || width < 3.5 * radius) crowded.push('topCenter', 'bottomCenter');
    if (isThin || height < 3.5 * radius) crowded.push('middleLeft', 'middleRight');
    if (crowded.length) crowded.push('middleCenter');
    if (Math.max(width, height) < 2 * radius) crowded.push('topLeft', 'topRight', 'bottomLeft');
    return crowded;
  }

  #placeHandles(bounds: OrientedBounds, turned: boolean): void {
    const { innerBounds, rotation } = bounds;
    const { minSize = 0, keepHandles = [] } = this.#handleStyle;
    const isSmall = minSize > 0 && (innerBounds.width < minSize || innerBounds.height < minSize);
    const crowded = this.#crowdedHandles(innerBounds);
    for (const [name, handle] of Object.entries(this.handles)) {
      if (isSmall && !keepHandles.includes(name)) {
        if (handle.visible) handle.reset();
        handle.visible = false;
      } else this.showHandle(name);
      if (crowded.includes(name) && !handle.isPressed) handle.visible = false;
      if (turned)
        handle.rotation = name === 'skewHorizontal' ? this.#skewX : name === 'skewVertical' ? this.#skewY : rotation;
      handle.position.copyFrom(sharpPoint(this.handleAnchors[name], bounds));
    }
  }

  // ---- pointer

  protected onPointerDown(event: ScenePointerEvent): void {
    this.#ignoring = isRightButton(event);
    if (this.#ignoring) return;
    this.#pressedAt = this.#toDrawing(event.global);
    this.#zone = this.#zoneAt(event.global);
    this.#pressed = true;
    this.#isTranslateChange = false;
    this.#options.onPointerDown?.(event.originalEvent);
    this.#follower.follow(this.stage ?? this);
    this.updateGroupBounds();
    event.stopPropagation();
  }

  protected onPointerMove(event: ScenePointerEvent): void {
    if (this.#ignoring) return;
    try {
      const isDragged = !!this.#gesture || isFarFrom(this.#toScreen(this.#pressedAt), event.global);
      if (this.#pressed && isDragged) this.#drag(event.global);
      else this.cursor = this.#cursorOf(this.#zoneAt(event.global));
    } catch (error) {
      // One failed step must not leave the frame stuck to the pointer.
      console.error('=> transformer move', error);
    }
    event.stopPropagation();
    event.moveDelta = this.#moveDelta;
    this.emit('pointerMoved', event);
  }

  #zoneAt(point: PointLike): string | null {
    return this.wireframe.hitHandleType(this.groupBounds, this.projectionTransform, point);
  }

  #drag(pointer: PointLike): void {
    const zone = this.#zone;
    if (zone?.startsWith('boxRotate')) this.rotateGroup(zone, pointer, this.#begin(zone));
    else if (zone && zone in HANDLE_DIRECTIONS) this.scaleGroup(zone as BoxHandleName, pointer, this.#begin(zone));
    else if (this.#translateEnabled) {
      const from = this.#begin();
      this.#isTranslateChange = true;
      const to = this.#toDrawing(pointer);
      const way = { x: to.x - from.grip.x, y: to.y - from.grip.y };
      const allowed = this.movableArea ? keepInArea(way, this.#heldBox, this.movableArea) : way;
      const { a: zoom } = this.drawingTransform;
      this.#moveDelta = { x: (allowed.x - way.x) * zoom, y: (allowed.y - way.y) * zoom };
      this.#transformType = 'translate';
      this.#apply(from, translating(allowed));
    }
  }

  // ---- from the screen to the drawing and back

  /** From the drawing's units to the screen: scaled and moved, never turned. */
  protected get drawingTransform(): Matrix {
    return new Matrix();
  }
  #toDrawing(point: PointLike): PointLike {
    return this.drawingTransform.applyInverse(point);
  }
  #toScreen(point: PointLike): PointLike {
    return this.drawingTransform.apply(point);
  }

  // ---- gestures

  /** The frame as it is now, held at a handle or else where the pointer was pressed. */
  #snapshot(handle?: string): GestureSnapshot {
    const { groupBounds, drawingTransform } = this;
    const bounds = new OrientedBounds();
    const { width, height } = groupBounds.innerBounds;
    const { x, y } = this.#toDrawing(groupBounds.center);
    const size = { width: width / drawingTransform.a, height: height / drawingTransform.a };
    bounds.innerBounds.copyFrom({ x: x - size.width / 2, y: y - size.height / 2, ...size });
    bounds.rotation = groupBounds.rotation;
    const grip = handle ? this.#toDrawing(this.toGlobal(this.handleAnchors[handle])) : this.#pressedAt;
    return { bounds, grip, skewX: this.#skewX, skewY: this.#skewY, applied: new Matrix() };
  }

  /** What the pointer does until it is let go is one gesture. */
  #begin(handle?: string): GestureSnapshot {
    if (!this.#gesture) {
      this.#gesture = this.#snapshot(handle);
      this.#bringBack = holdElements(this.filterTransformDisplays());
      if (this.movableArea) this.#heldBox = this.worldGroupBounds;
    }
    return this.#gesture;
  }

  /** Brings the elements from where the last step left them to where this one wants them. */
  #apply(from: GestureSnapshot, matrix: Matrix): void {
    const { drawingTransform } = this;
    const step = Matrix.product(matrix, from.applied.clone().invert());
    from.applied = matrix;
    const { tx, ty } = Matrix.product(drawingTransform, step).append(drawingTransform.clone().invert());
    this.prependTransform({ ...step, tx, ty });
  }

  /** Undoes what the pointer is doing, as if it had never begun. False when it isn't doing anything. */
  cancelDrag(): boolean {
    const bringBack = this.#bringBack;
    if (!this.#gesture || !bringBack) return false;
    const { bounds, skewX, skewY } = this.#gesture;
    this.#forget();
    this.#skewX = skewX;
    this.#skewY = skewY;
    for (const handle of Object.values(this.handles)) handle.release();
    bringBack();
    this.updateGroupBounds(bounds.rotation);
    this.emit('transformchange', 'matrix');
    return true;
  }

  #forget(): void {
    this.#pressed = false;
    this.#gesture = this.#bringBack = null;
    this.#moveDelta = { x: 0, y: 0 };
    this.#isTranslateChange = false;
    this.#follower.stop();
  }

  protected onPointerUp(event: ScenePointerEvent): void {
    if (this.#ignoring) {
      this.#ignoring = false;
      this.updateGroupBounds();
      return;
    }
    this.#options.onPointerUp?.(event.originalEvent);
    if (!this.#pressed) return;
    this.#endMove();
    event.stopPropagation();
  }

  #endMove(): void {
    // A drag of locked elements moves nothing: it is no step.
    const isStep = !!this.#gesture && this.filterTransformDisplays().length > 0;
    const isTranslateChange = this.#isTranslateChange;
    this.#forget();
    this.#isTranslateChange = isTranslateChange;
    if (isStep) this.commitGroup();
  }

  /** Ends what the pointer does to the frame, where it is. */
  endDrag(): void {
    if (this.#pressed) this.#endMove();
    for (const handle of Object.values(this.handles)) handle.reset();
  }

  #cursorOf(zone: string | null): string {
    const key = !zone
      ? 'translate'
      : zone.startsWith('boxRotate')
        ? 'boxRotate'
        : ({ topCenter: 'boxScaleTop', middleLeft: 'boxScaleLeft', middleRight: 'boxScaleRight' }[zone] ??
          'boxScaleBottom');
    return this.cursors[key] ?? this.cursors.default;
  }

  // ---- transforms

  translateGroup(delta: PointLike): void {
    this.#transformType = 'translate';
    this.prependTransform(translating(delta));
  }

  /** The smallest side that a handle can leave, in the drawing's units. */
  protected get leastSize(): number {
    return 1;
  }

  scaleGroup(handle: BoxHandleName, pointer: PointLike, from = this.#snapshot(handle)): void {
    this.#transformType = 'scale';
    const { lockAspectRatio, centeredScaling, leastSize, limitSize } = this;
    const { a: zoom } = this.drawingTransform;
    const most = { width: limitSize.width / zoom, height: limitSize.height / zoom };
    const options = { handle, lockAspectRatio, centered: centeredScaling, least: leastSize, most };
    this.#apply(from, resizing(from, this.#toDrawing(pointer), options));
  }

  rotateGroup(handle: string, pointer: PointLike, from = this.#snapshot(handle)): void {
    this.#transformType = 'rotate';
    const angle = turnTowards(from, this.#toDrawing(pointer), {
      snaps: this.rotationSnaps,
      tolerance: this.rotationSnapTolerance,
      inSteps: this.#shiftKey,
    });
    this.#apply(from, rotating(from, angle));
    this.#skewX = from.skewX + angle;
    this.#skewY = from.skewY + angle;
  }

  skewGroup(handle: SkewHandle, pointer: PointLike, from = this.#snapshot(handle)): void {
    this.#transformType = 'skew';
    const snapping = { snaps: this.skewSnaps, tolerance: this.skewSnapTolerance };
    const angle = skewTowards(from, handle, this.#toDrawing(pointer), snapping);
    this.#apply(from, skewing(from, handle, angle));
    if (handle === 'skewHorizontal') this.#skewX = angle;
    else this.#skewY = angle;
    this.updateGroupBounds(from.bounds.rotation - (this.#skewY - from.skewY));
  }

  /** Applies a matrix in screen coordinates to the selection and tells about it. */
  prependTransform(matrix: MatrixLike): void {
    this.multiplyTransformDisplays(matrix);
    if (this.#handleMode === 'lock') return;
    if (this.#transformType === 'rotate') {
      const { groupBounds } = this;
      groupBounds.rotation = (groupBounds.rotation + Math.atan2(matrix.b, matrix.a)) % (Math.PI * 2);
      this.draw(false);
    } else if (this.#transformType === 'translate' && this.group.every(element => this.checkEnableTransform(element))) {
      this.groupBounds.innerBounds.x += matrix.tx;
      this.groupBounds.innerBounds.y += matrix.ty;
      this.draw(false);
    } else if (this.#transformType !== 'skew') this.updateGroupBoundsNoDrawWireframe();
    this.emit('transformchange', 'matrix', this.#appliedMatrix.copyFrom(matrix), { fromTransformer: true });
  }

  multiplyTransformDisplays(matrix: MatrixLike): void {
    applyWorldMatrixToElements(this.filterTransformDisplays(), matrix);
  }

  /** A selected group decides for its members. */
  checkEnableTransform(element: SceneElement): boolean {
    const { groupTag } = element;
    if (groupTag.startsWith('g-') && this.selectedGroupTags.includes(groupTag))
      return this.groupMap[groupTag]?.enableTransform ?? element.enableTransform;
    return element.enableTransform;
  }

  filterTransformDisplays(): SceneElement[] {
    return this.group.filter(element => this.checkEnableTransform(element));
  }

  commitGroup(payload?: { type?: string }): void {
    const type = payload?.type ?? this.#transformType;
    this.#transformType = 'none';
    if (this.transientGroupTilt) {
      this.updateGroupBounds(0);
      this.emit('transformchange', 'matrix');
    }
    this.emit('transformcommit', { type });
    this.updateGroupBounds();
  }

  override destroy(options?: unknown): void {
    this.#follower.stop();
    super.destroy(options);
  }
}
