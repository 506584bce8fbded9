/*
 * Keeps the graphics of an edited path in step with its anchors: they are stored by id, reused
 * while that id is still shown and destroyed otherwise. `sync` is for a changed path and `follow`
 * for a moved view; both go on to the selection, which also draws the outline and the handles.
 * `redraw` is the short way for one anchor that has moved. A path of more than 5000 anchors is
 * drawn as one passive line, with graphics of their own for selected anchors and, unless they are
 * too many, for those in view. Coordinates are the path's; the zoom keeps points at their screen
 * size.
 */
import type { PointLike } from '@/geometry/point';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { VECTOR_NODE_NAME } from '../../enums';
import { GraphicsNode, SceneNode } from '../../scene';
import { CONTROL_LINE_STYLE, NODE_GRAPHIC_Z_INDEX, PATH_GRAPHIC_COLORS, VECTOR_DRAW_PLUGIN_CONFIG } from '../settings';
import { AnchorPointGraphic } from './anchor-point-graphic';
import type { EditedPath } from './edited-path';
import { createPathNode, INCOMING, OUTGOING, type HandleSlot, type PathNodeEntry } from './path-node';
import { PathNodeList } from './path-node-list';
import { SegmentGraphic } from './segment-graphic';

interface HandleGraphics {
  node: PathNodeEntry;
  slot: HandleSlot;
  point: AnchorPointGraphic;
  line: GraphicsNode;
}

/** Up to so many anchors are all there at once. Of a longer path only those in view are, as long as they can be told apart. */
const MOST = 5000;
const MOST_IN_VIEW = 1500;

/** Thousands of anchors or segments. Only those near the pointer get a closer look. */
class CrowdLayer extends SceneNode {
  override readonly drawnApart = true;

  constructor(zIndex: number) {
    super();
    this.zIndex = zIndex;
  }

  override childrenNear(global: PointLike): readonly SceneNode[] {
    // The length of the matrix's first column is the scale whatever the rotation; the fallback to
    // 1 keeps a zero scale from making a segment's reach, pixels divided by zoom, infinite.
    const { a, b } = this.worldTransform;
    const zoom = Math.hypot(a, b) || 1;
    const at = this.toLocal(global);
    return (this.children as (AnchorPointGraphic | SegmentGraphic)[]).filter(child => child.isNear(at, zoom));
  }
}

/** Shows a path that is being edited: segments, anchors, and the handles near the selected anchors. */
export class PathView {
  readonly container = new SceneNode();
  /** A long path as one line, below the segments near its visible anchors. */
  readonly #outline = new GraphicsNode();
  /**
   * Set when the path changes and cleared by `#drawOutline`, so that moving the view doesn't build
   * a line through thousands of points again.
   */
  #isOutlineOld = false;
  readonly #segments = new CrowdLayer(NODE_GRAPHIC_Z_INDEX.SEGMENT);
  readonly #anchors = new CrowdLayer(NODE_GRAPHIC_Z_INDEX.ANCHOR);
  /** By the anchor's id. */
  readonly pointGraphicMap = new Map<string, AnchorPointGraphic>();
  /** By the ids of the later and the earlier anchor. */
  readonly lineGraphics = new Map<string, SegmentGraphic>();
  /** By the handle's id. */
  readonly cpGraphicsMap = new Map<string, HandleGraphics>();
  previewPoint: AnchorPointGraphic | null = null;
  previewLine: SegmentGraphic | null = null;
  /** Where the pen would put the next anchor. */
  previewAt: PointLike | null = null;

  constructor(
    private readonly path: EditedPath,
    private readonly lineColor: number | undefined,
    private readonly zoom: () => number,
    /** Called for each new anchor. */
    private readonly prepareAnchor: (anchor: AnchorPointGraphic) => void,
    /** What can be seen, in the path's coordinates. */
    private readonly viewBounds?: () => Record<'leftBound' | 'topBound' | 'rightBound' | 'bottomBound', number>,
  ) {
    this.container.name = 'VectorPlugin';
    this.container.sortableChildren = true;
    this.#outline.zIndex = NODE_GRAPHIC_Z_INDEX.SEGMENT - 1;
    this.#outline.interactive = false;
    this.container.addChild(this.#outline, this.#segments, this.#anchors);
  }

  // ---- the path

  /** Brings everything shown in line with the path. */
  sync(selected: readonly string[] = []): void {
    this.#isOutlineOld = true;
    // The anchors come first: this step drops selected ones that are out of view, and
    // `showSelection` then makes them again.
    this.#showAnchors();
    this.showSelection(selected);
  }

  /** The view has moved over the path. */
  follow(selected: readonly string[]): void {
    if (!this.#isLong) return;
    this.#showAnchors();
    this.showSelection(selected);
  }

  get #isLong(): boolean {
    return this.path.nodeCount > MOST;
  }

  #nodesToShow(): Iterable<PathNodeEntry> {
    // This is false for a short path and undefined without `viewBounds`; both mean that the whole
    // path is shown.
    const view = this.#isLong && this.viewBounds?.();
    if (!view) return this.path.nodes();
    const found: PathNodeEntry[] = [];
    for (const node of this.path.nodes()) {
      const { x, y } = node.value.position;
      if (x < view.leftBound || x > view.rightBound || y < view.topBound || y > view.bottomBound) continue;
      // It is all or nothing: the 1501st anchor in view empties the list, since showing the first
      // 1500 would leave just a part of the view with anchors.
      if (found.length === MOST_IN_VIEW) return [];
      found.push(node);
    }
    return found;
  }

  #drawOutline(): void {
    if (!this.#isOutlineOld) return;
    this.#isOutlineOld = false;
    // The old line goes before the length is checked, so a path that has dropped to 5000 anchors
    // or fewer loses it too.
    this.#outline.clear();
    if (!this.#isLong) return;
    const color = this.lineColor ?? PATH_GRAPHIC_COLORS.lineColor;
    this.#outline.lineStyle({ width: 1, color, alignment: 0, native: true });
    drawPath(this.#outline, this.path.nodes());
  }

  #showAnchors(): void {
    const anchors = new Set<string>();
    const lines = new Set<string>();
    for (const node of this.#nodesToShow()) {
      anchors.add(node.value.id);
      this.#drawAnchor(node);
      // Keys name both ends, so when N is put between A and B, `B_A` isn't collected here and its
      // graphic is dropped below, while `N_A` and `B_N` are new.
      const line = this.#drawSegmentBefore(node);
      if (line) lines.add(line.name!);
    }
    dropOthers(this.pointGraphicMap, anchors);
    dropOthers(this.lineGraphics, lines);
  }

  /** After an anchor or its handles have moved. */
  redraw(node: PathNodeEntry): void {
    // This only marks the outline; it is rebuilt the next time `showSelection` runs.
    this.#isOutlineOld = true;
    this.#drawAnchor(node);
    this.#drawSegmentBefore(node);
    // An anchor bounds two segments, and each is kept under its later anchor, so the one after
    // this anchor belongs to `next`.
    if (node.next) this.#drawSegmentBefore(node.next);
    for (const slot of [INCOMING, OUTGOING] as const) {
      const shown = this.cpGraphicsMap.get(node.value.cpIds[slot] ?? '');
      if (shown) this.#placeHandle(shown);
    }
  }

  #drawAnchor(node: PathNodeEntry): void {
    const { id, position } = node.value;
    let anchor = this.pointGraphicMap.get(id);
    if (!anchor) {
      anchor = this.#anchors.addChild(new AnchorPointGraphic(id));
      this.pointGraphicMap.set(id, anchor);
      this.prepareAnchor(anchor);
    }
    // Renewed for a reused graphic too: it was found by id alone, and the id may by now belong to
    // another entry.
    anchor.effectData = { node };
    anchor.place(position, this.zoom());
  }

  #drawSegmentBefore(node: PathNodeEntry): SegmentGraphic | undefined {
    const { prev } = node;
    if (!prev || prev === node) return undefined;
    const key = `${node.value.id}_${prev.value.id}`;
    let line = this.lineGraphics.get(key);
    if (!line) {
      line = this.#segments.addChild(new SegmentGraphic(key, this.lineColor));
      this.lineGraphics.set(key, line);
    }
    line.drawBezierLine({ start: prev, end: node });
    return line;
  }

  // ---- selection and handles

  /** Selected points are solid. An anchor shows its handles and those of its neighbours that point to it. */
  showSelection(selected: readonly string[]): void {
    this.#drawOutline();
    const solid = new Set(selected);
    const shown = new Map<string, [PathNodeEntry, HandleSlot]>();
    const show = (node: PathNodeEntry | null, slot: HandleSlot) => {
      const id = node?.value.cpIds[slot];
      if (id) shown.set(id, [node, slot]);
    };
    for (const tag of selected) {
      // A tag may name a handle; its anchor is then treated like a selected one, so its handles
      // stay on show while one of them is chosen.
      const node = this.path.node(tag) ?? this.handle(tag)?.node;
      if (!node) continue;
      // Needed for an anchor outside the view of a long path; only the anchor is made, its
      // segments are left to the outline.
      if (!this.pointGraphicMap.has(node.value.id)) this.#drawAnchor(node);
      show(node, INCOMING);
      show(node, OUTGOING);
      show(node.prev, OUTGOING);
      show(node.next, INCOMING);
    }
    for (const [id, { point, line }] of this.cpGraphicsMap) {
      if (shown.has(id)) continue;
      point.destroy();
      line.destroy();
      this.cpGraphicsMap.delete(id);
    }
    for (const [id, [node, slot]] of shown) {
      let handle = this.cpGraphicsMap.get(id);
      if (!handle) {
        const point = this.container.addChild(new AnchorPointGraphic(id, DISPLAY_TYPE.CONTROL_POINT));
        const line = this.container.addChild(new GraphicsNode());
        line.zIndex = NODE_GRAPHIC_Z_INDEX.HANDLE_LINE;
        handle = { node, slot, point, line };
        this.cpGraphicsMap.set(id, handle);
      }
      handle.node = node;
      this.#placeHandle(handle);
      handle.point.refresh(solid.has(id));
    }
    for (const [id, anchor] of this.pointGraphicMap) anchor.refresh(solid.has(id));
  }

  #placeHandle({ node, slot, point, line }: HandleGraphics): void {
    const handle = node.value.controlPoints[slot];
    if (!handle) return;
    const { position } = node.value;
    point.effectData = { node };
    point.place(handle, this.zoom());
    line.clear().lineStyle(CONTROL_LINE_STYLE).moveTo(handle.x, handle.y).lineTo(position.x, position.y).finishPath();
  }

  /** The handle with an id, whether it is shown or not. */
  handle(id: string): { node: PathNodeEntry; slot: HandleSlot } | undefined {
    const shown = this.cpGraphicsMap.get(id);
    // The quick answer counts only while the anchor is still in a list and carries this id in that
    // slot; otherwise the whole path is searched, which takes time in proportion to its length.
    if (shown && shown.node.value.cpIds[shown.slot] === id && shown.node.list) return shown;
    for (const node of this.path.nodes()) {
      const slot = node.value.cpIds.indexOf(id);
      if (slot >= 0) return { node, slot: slot as HandleSlot };
    }
    return undefined;
  }

  graphic(id: string): AnchorPointGraphic | undefined {
    return this.pointGraphicMap.get(id) ?? this.cpGraphicsMap.get(id)?.point;
  }

  /** The anchor or shown handle that is nearest to a place, if any is within reach. */
  pointNear(at: PointLike, reach: number): string | undefined {
    let nearest: string | undefined;
    const handles = [...this.cpGraphicsMap.values()].map(({ point }) => point);
    for (const { name, x, y } of [...this.pointGraphicMap.values(), ...handles]) {
      const distance = Math.hypot(x - at.x, y - at.y);
      // The reach shrinks to each hit, so the nearest wins. Equal distances pass too, and handles
      // come last in the list, so a handle lying on an anchor wins over it.
      if (distance > reach) continue;
      reach = distance;
      nearest = name;
    }
    return nearest;
  }

  /** Points keep their size on the screen. */
  updateScale(): void {
    // The container is scaled by the zoom, so the inverse cancels it: at zoom 8 a point gets scale
    // 0.125.
    const scale = 1 / this.zoom();
    const handles = [...this.cpGraphicsMap.values()].map(({ point }) => point);
    for (const point of [...this.pointGraphicMap.values(), ...handles, this.previewPoint]) point?.scale.set(scale);
  }

  // ---- the pen's preview

  /** The next anchor at a point, joined to the one that is being extended. */
  showPreview(at: PointLike, from?: PathNodeEntry): void {
    if (!this.previewPoint) {
      this.previewPoint = this.container.addChild(new AnchorPointGraphic(VECTOR_NODE_NAME.POINT));
      this.previewPoint.interactive = false;
    }
    this.previewAt = { x: at.x, y: at.y };
    this.previewPoint.place(at, this.zoom());
    this.previewPoint.visible = VECTOR_DRAW_PLUGIN_CONFIG.showAuxiliaryGraphic;
    if (!from || !this.previewPoint.visible) {
      this.#hidePreviewLine();
      return;
    }
    if (!this.previewLine) {
      this.previewLine = this.container.addChild(
        new SegmentGraphic(VECTOR_NODE_NAME.LINE, PATH_GRAPHIC_COLORS.hoverColor),
      );
      this.previewLine.interactive = false;
    }
    // A throwaway entry in no contour, so the preview leaves the path as it is.
    const next = PathNodeList.createNode(createPathNode(at));
    this.previewLine.visible = true;
    // `from` has to be an open end of its contour. If it has a next anchor it is the first one,
    // and the contour grows at the front: the preview leads into it and bends by its incoming
    // handle. Otherwise the preview leaves it by the outgoing one.
    this.previewLine.drawBezierLine(from.next ? { start: next, end: from } : { start: from, end: next });
  }

  hidePreview(): void {
    this.previewAt = null;
    if (this.previewPoint) this.previewPoint.visible = false;
    this.#hidePreviewLine();
  }
  #hidePreviewLine(): void {
    if (this.previewLine) this.previewLine.visible = false;
  }

  destroy(): void {
    // The children go with the container; the maps are emptied so that lookups by id don't hand
    // out destroyed graphics.
    this.container.destroy({ children: true });
    this.pointGraphicMap.clear();
    this.lineGraphics.clear();
    this.cpGraphicsMap.clear();
  }
}

function drawPath(line: GraphicsNode, nodes: Iterable<PathNodeEntry>): void {
  for (const node of nodes) {
    const { value, prev, next, list } = node;
    // A contour runs from `end` to `head` along `next`, contrary to what the names suggest. Each
    // `end` starts a new subpath, and a `head` that has a next anchor closes its contour.
    const isFirst = list?.end === node;
    if (isFirst) line.moveTo(value.position.x, value.position.y);
    else drawTo(line, prev!, node);
    if (list?.head === node && next) drawTo(line, node, next);
  }
  line.finishPath();
}

function drawTo(line: GraphicsNode, { value: from }: PathNodeEntry, { value: to }: PathNodeEntry): void {
  const { x, y } = to.position;
  const out = from.controlPoints[OUTGOING] ?? from.position;
  const into = to.controlPoints[INCOMING] ?? to.position;
  // A missing handle falls back to the position object itself, so comparing references tells that
  // neither handle is there.
  if (out === from.position && into === to.position) line.lineTo(x, y);
  else line.bezierCurveTo(out.x, out.y, into.x, into.y, x, y);
}

function dropOthers(graphics: Map<string, SceneNode>, kept: ReadonlySet<string>): void {
  for (const [key, graphic] of graphics) {
    if (kept.has(key)) continue;
    graphic.destroy();
    graphics.delete(key);
  }
}
