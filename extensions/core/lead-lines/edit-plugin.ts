import EventEmitter from 'eventemitter3';
import type { CanvasPlugin, CreateDisplay, SceneElement } from '@/canvas/contracts';
import type { SceneNode, ScenePointerEvent } from '@/canvas/scene';
import type { CanvasViewport } from '@/canvas/tools/view/canvas-viewport';
import type { PointLike } from '@/geometry/point';
import { ManualModeType } from '@/protocol/lead-lines';
import { linesOf, ringsOf, setLines } from './element-lines';
import { drawLeadLine, isWithin, nearestOn, newId, pathOf, type LeadLinePlace, type Ring } from './lead-line';
import type { LeadLines } from './lead-line-service';

/** Screen pixels. */
const REACH = 12;
/** Less than this, in millimetres, is a click. */
const DRAG = 0.4;
const MOST = 30;
const PREVIEW = '#28be44';
const DELETED = '#e5484d';

interface Found {
  element: SceneElement;
  ring: Ring;
  place: LeadLinePlace;
  /** An existing line, for the mode that takes lines away. */
  id?: string;
}

/**
 * Draws lead lines with the pointer: a press near an outline sets one on the side where the pointer is, and pulling makes
 * it longer. Or takes away what is clicked.
 */
export class LeadLineTool extends EventEmitter implements CanvasPlugin {
  readonly name = 'TangentLineEditPlugin';
  mode: string = ManualModeType.DRAW;
  #viewport?: CanvasViewport;
  #container?: SceneNode;
  #createDisplay?: CreateDisplay;
  #pressed?: Found & { from: PointLike };
  /** Outlines don't change while the tool is in hand, but for undo. */
  #rings?: Map<SceneElement, Ring[]>;

  constructor(private readonly lines: LeadLines) {
    super();
  }

  updateMode(mode: string): void {
    this.mode = mode;
    this.#rings = undefined;
    const { canvas } = this.lines;
    if (!canvas) return;
    canvas.clearSelected();
    // A drag pulls a lead line, no frame.
    canvas.updateSelectorConfig({ active: false });
    if (!canvas.plugins.includes(this)) canvas.registerPlugin(this);
    canvas.viewport.updateCursor(mode === ManualModeType.DRAW ? 'tangent-line-draw' : 'pointer');
  }

  init(viewport: CanvasViewport): void {
    this.#viewport = viewport;
  }

  initViewportDisplay(createDisplay: CreateDisplay): SceneNode {
    this.#createDisplay = createDisplay;
    return (this.#container = createDisplay('CONTAINER')!);
  }

  destroy(): void {
    this.#container = this.#pressed = this.#rings = undefined;
    this.lines.canvas?.updateSelectorConfig({ active: true });
    this.#viewport?.updateCursor('default');
  }

  onEsc(): void {
    if (this.#pressed) this.#drop();
    else this.lines.finishCurMode({ needRecord: true });
  }

  onMessage({ eventName }: { eventName: string }): void {
    if (eventName === 'UNDO' || eventName === 'REDO' || eventName === 'RECORD_ADD') this.#rings = undefined;
  }
  /** A selected element would take the next press for itself. */
  onTransformerSelect({ selected }: { selected: unknown[] }): void {
    if (selected.length) this.lines.canvas?.clearSelected();
  }

  // ---- finding

  #allRings(): Map<SceneElement, Ring[]> {
    const { canvas } = this.lines;
    const shown = canvas?.getInteractiveElements({ excludeHidden: true, excludeLock: true }) ?? [];
    const outlined = shown.filter(({ type }) => type !== 'BITMAP' && type !== 'TEXT');
    return (this.#rings ??= new Map(outlined.map(element => [element, ringsOf(canvas!, element)])));
  }

  #reach(): number {
    return REACH / (this.#viewport?.scale.x || 1);
  }

  #findOutline(point: PointLike): Found | undefined {
    let found: Found | undefined;
    let nearest = this.#reach();
    for (const [element, rings] of this.#allRings())
      rings.forEach((ring, index) => {
        const { at, distance } = nearestOn(ring, point);
        if (distance >= nearest) return;
        nearest = distance;
        const place = { ring: index, at, length: this.lines.length, isInside: isWithin(ring, point) };
        found = { element, ring, place };
      });
    return found;
  }

  #findLine(point: PointLike): Found | undefined {
    let found: Found | undefined;
    let nearest = this.#reach();
    for (const [element, rings] of this.#allRings())
      for (const line of linesOf(element)) {
        const ring = rings[line.ring];
        if (!ring) continue;
        for (const { x, y } of drawLeadLine(ring, line)) {
          const distance = Math.hypot(x - point.x, y - point.y);
          if (distance >= nearest) continue;
          nearest = distance;
          found = { element, ring, place: line, id: line.id };
        }
      }
    return found;
  }

  #find(point: PointLike): Found | undefined {
    return this.mode === ManualModeType.CLEAR ? this.#findLine(point) : this.#findOutline(point);
  }

  // ---- the pointer

  onViewportPointerDown(event: ScenePointerEvent): void {
    if (event.button !== 0 || !this.#viewport) return;
    const from = event.getLocalPosition(this.#viewport);
    const found = this.#find(from);
    this.#pressed = found && { ...found, from: { x: from.x, y: from.y } };
    this.#show(found);
  }

  onViewportPointerMove(event: ScenePointerEvent): void {
    if (!this.#viewport) return;
    const point = event.getLocalPosition(this.#viewport);
    this.#pull(point);
    this.#show(this.#pressed ?? this.#find(point));
  }

  /** Away from where the press was; the outline's other side counts too. */
  #pull(point: PointLike): void {
    const { lines } = this;
    if (!this.#pressed || this.mode === ManualModeType.CLEAR) return;
    const { from, ring, place } = this.#pressed;
    const distance = Math.hypot(point.x - from.x, point.y - from.y);
    const isPulled = distance > Math.max(DRAG, this.#reach() / 3);
    const length = isPulled ? Math.min(MOST, Math.round(distance * 10) / 10) : lines.length;
    const isInside = isPulled ? isWithin(ring, point) : place.isInside;
    this.#pressed = { ...this.#pressed, place: { ...place, length, isInside } };
  }

  onViewportPointerUp(): void {
    const { canvas } = this.lines;
    const pressed = this.#pressed;
    this.#drop();
    if (!pressed || !canvas) return;
    const { element, place, id } = pressed;
    // Copies of an outline have lines of the same id.
    const others = linesOf(element).filter(isElsewhere(place));
    const lines = id ? others : [...others, { id: newId(), ...place }];
    setLines(canvas, [{ element, lines }]);
  }
  onViewportPointerupoutside(): void {
    this.#drop();
  }
  onViewportPointerCancel(): void {
    this.#drop();
  }

  #drop(): void {
    this.#pressed = undefined;
    this.#show(undefined);
  }

  #show(found: Found | undefined): void {
    for (const node of this.#container?.removeChildren() ?? []) node.destroy();
    if (!found || !this.#container) return;
    const layerColor = found.id ? DELETED : PREVIEW;
    const dPath = pathOf([drawLeadLine(found.ring, found.place)]);
    const node = this.#createDisplay?.('PATH', { dPath, isFill: false, layerColor, lineColor: layerColor });
    if (node) this.#container.addChild(node);
  }
}

/** An outline is cut from one place: a new line takes the place of the one that it has. */
const isElsewhere =
  ({ ring }: LeadLinePlace) =>
  (line: LeadLinePlace) =>
    line.ring !== ring;
