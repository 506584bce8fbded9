import EventEmitter from 'eventemitter3';
import type { CanvasPlugin, CreateDisplay, PluginMessage, SceneElement } from '@/canvas/contracts';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { SceneNode } from '@/canvas/scene';
import type { SelectionTransformer } from '@/canvas/tools/transformer/selection-transformer';
import type { PointLike } from '@/geometry/point';
import { linesOf, ringsOf } from './element-lines';
import { drawLeadLine, pathOf } from './lead-line';
import type { LeadLines } from './lead-line-service';

const COLOR = '#7a3df0';
const WARNING = '#ff8a00';

/** Draws the lead lines beside their elements. */
export class LeadLineView extends EventEmitter implements CanvasPlugin {
  readonly name = 'TangentLineViewPlugin';
  #container?: SceneNode;
  #createDisplay?: CreateDisplay;
  readonly #drawn = new Map<string, SceneNode[]>();

  constructor(
    private readonly lines: LeadLines,
    /** Called when undo or the tool has changed the lines. */
    private readonly report: () => void = () => {},
    private readonly findCanvas = () => lines.canvas,
  ) {
    super();
  }

  initViewportDisplay(createDisplay: CreateDisplay): SceneNode {
    this.#createDisplay = createDisplay;
    const container = createDisplay('CONTAINER')!;
    container.interactive = container.interactiveChildren = false;
    this.#container = container;
    this.refresh();
    return container;
  }

  destroy(): void {
    this.#drawn.clear();
    this.#container = undefined;
  }

  /** Of all elements unless told. */
  refresh(ids?: Iterable<string>): void {
    const canvas = this.findCanvas();
    if (!canvas || !this.#container) return;
    const touched = ids ? [...ids] : undefined;
    const elements = canvas.getInteractiveElements(touched && { ids: touched });
    for (const id of touched ?? [...this.#drawn.keys()]) this.#remove(id);
    for (const element of elements) if (linesOf(element).length && element.visible) this.#draw(element, canvas);
  }

  linesBeside(id: string): PointLike[][] {
    return this.lines.drawnLines(id, this.findCanvas());
  }

  #remove(id: string): void {
    for (const node of this.#drawn.get(id) ?? []) node.destroy({ children: true });
    this.#drawn.delete(id);
  }

  #draw(element: SceneElement, canvas: QCanvas): void {
    const rings = ringsOf(canvas, element);
    const { ids, color = WARNING } = this.lines.highlighted;
    const nodes = [false, true].flatMap(isHighlighted => {
      const shown = linesOf(element).filter(({ id, ring }) => rings[ring] && ids.has(id) === isHighlighted);
      if (!shown.length) return [];
      const layerColor = isHighlighted ? color : COLOR;
      const dPath = pathOf(shown.map(line => drawLeadLine(rings[line.ring], line)));
      const node = this.#createDisplay?.('PATH', { dPath, isFill: false, layerColor, lineColor: layerColor });
      return node ? [this.#container!.addChild(node)] : [];
    });
    this.#drawn.set(element.id, nodes);
  }

  // ---- elements change

  onTransformerChange({ selected }: SelectionTransformer): void {
    const moved = selected.filter(element => linesOf(element).length || this.#drawn.has(element.id));
    if (moved.length) this.refresh(moved.map(({ id }) => id));
  }

  onMessage({ eventName, data }: PluginMessage): void {
    if (eventName === 'GET_TANGENT_LINE_DATA') data?.cb?.(this.lines.getTangentLineDataById(data.displayIds));
    if (!CHANGES.has(eventName)) return;
    this.refresh(touchedBy(data));
    this.report();
  }
}

const CHANGES = new Set(['TANGENT_LINE_UPDATE', 'RECORD_ADD', 'DISPLAYS_REMOVED', 'UNDO', 'REDO']);

/** The elements that a message of the canvas is about; all when it doesn't say. */
function touchedBy({ curIDs, removeEles, reDrawRes }: Record<string, any>): string[] | undefined {
  if (removeEles) return (removeEles as { id: string }[]).map(({ id }) => id);
  if (!reDrawRes) return curIDs as string[] | undefined;
  const { addEles = [], updateEles = [], removeEles: gone = [] } = reDrawRes as Record<string, string[]>;
  return [...addEles, ...updateEles, ...gone];
}
