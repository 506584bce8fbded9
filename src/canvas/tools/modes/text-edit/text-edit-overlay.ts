import { clamp } from 'lodash-es';
import type { PointLike } from '@/geometry/point';
import { Rectangle } from '@/geometry/rectangle';
import type { TextElement } from '../../../model/text/text-element';
import { GraphicsNode } from '../../../scene';
import { TEXT_EDIT_CONFIG } from '../../settings';
import { drawMetrics } from './draw-metrics';
import type { TextEditMetrics } from './text-edit-metrics';

export interface TextEditDisplayState {
  cursor: { visible: boolean; shape: PointLike[] | null };
  selection: { visible: boolean; shapes: PointLike[][] };
}

/** How far around the text its frame can be grasped, in screen pixels. */
const FRAME_REACH = 7;

/** What is seen of a text edit: the text's box, the selection and a blinking caret. */
export class TextEditOverlay extends GraphicsNode {
  /** Around the text: whoever drags here moves it. */
  readonly frame = new GraphicsNode();
  readonly glyphBoxes = new GraphicsNode();
  readonly selection = new GraphicsNode();
  readonly caret = new GraphicsNode();
  state: TextEditDisplayState = {
    cursor: { visible: false, shape: null },
    selection: { visible: false, shapes: [] },
  };
  #blink: ReturnType<typeof setInterval> | undefined;

  constructor() {
    super();
    this.name = 'TextEdit';
    this.frame.name = 'TextEditFrame';
    this.frame.cursor = 'move';
    this.frame.interactive = true;
    this.glyphBoxes.name = 'GlyphBoxes';
    this.glyphBoxes.cursor = 'text';
    this.selection.name = 'TextEditSelection';
    this.caret.name = 'TextEditCursor';
    this.addChild(this.frame, this.glyphBoxes, this.selection, this.caret);
  }

  update(state: TextEditDisplayState, target?: TextElement, metrics?: TextEditMetrics): void {
    this.state = structuredClone(state);
    this.#drawBoxes(target, metrics);
    this.#drawSelection();
    this.#drawCaret();
  }

  hide(): void {
    this.visible = false;
    this.#stopBlinking();
  }

  #drawBoxes(target: TextElement | undefined, textMetrics: TextEditMetrics | undefined): void {
    const { glyphBoxes } = this;
    glyphBoxes.clear();
    const metrics = textMetrics?.metrics;
    if (!target || !metrics) return;
    const { minX, minY, maxX, maxY } = metrics.bbox;
    // Leading spaces have no ink but belong to the text.
    const left = target.text.startsWith(' ') ? 0 : minX;
    const box = new Rectangle(left, minY, maxX - left, maxY - minY);
    glyphBoxes.lineStyle(TEXT_EDIT_CONFIG.textBoundsLineStyle).drawRect(box.x, box.y, box.width, box.height);
    glyphBoxes.hitArea = box;
    glyphBoxes.interactive = true;
    glyphBoxes.setFromMatrix(target.localTransform);
    this.#placeFrame(box, target);
    drawMetrics(glyphBoxes, textMetrics);
  }

  /** As wide at every size and zoom. */
  #placeFrame(box: Rectangle, target: TextElement): void {
    const { frame } = this;
    frame.setFromMatrix(target.localTransform);
    const contains = (x: number, y: number) => {
      const nearest = { x: clamp(x, box.x, box.right), y: clamp(y, box.y, box.bottom) };
      const [from, to] = [frame.toGlobal({ x, y }), frame.toGlobal(nearest)];
      return Math.hypot(to.x - from.x, to.y - from.y) <= FRAME_REACH;
    };
    frame.hitArea = { contains };
  }

  #drawSelection(): void {
    this.selection.clear();
    const { visible, shapes } = this.state.selection;
    if (!visible) return;
    const { color, alpha } = TEXT_EDIT_CONFIG.selectionFillStyle;
    this.selection.beginFill(color, alpha);
    for (const shape of shapes) this.selection.drawPolygon(shape);
  }

  /** Solid after each change, then it blinks. */
  #drawCaret(): void {
    this.caret.clear();
    this.#stopBlinking();
    const { visible, shape } = this.state.cursor;
    this.caret.visible = visible && !!shape;
    if (!this.caret.visible) return;
    this.caret.lineStyle(TEXT_EDIT_CONFIG.textCursorLineStyle).drawPolygon(shape!);
    this.#blink = setInterval(() => {
      this.caret.visible = !this.caret.visible;
    }, TEXT_EDIT_CONFIG.textCursorAnimationInterval);
  }

  #stopBlinking(): void {
    clearInterval(this.#blink);
    this.#blink = undefined;
  }

  /** The canvas destroys what a plug-in shows when the plug-in leaves; this one comes back at the next edit. */
  override destroy(): void {
    this.#stopBlinking();
    this.removeFromParent();
  }
}
