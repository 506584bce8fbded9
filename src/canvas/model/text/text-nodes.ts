/*
 * Shows a text as one child node per glyph and, if its style asks for it, as a single outline
 * welded from them. A weld runs asynchronously: the glyphs are visible while it computes, and on
 * success the outline becomes the overlay and the glyphs are made transparent. Strokes belong to
 * the nodes and not to the text, but they are placed relative to the box of the whole text. That
 * box is measured once per pass over the nodes and shared through a private field.
 */
import { Matrix } from '@/geometry/matrix';
import { Rectangle } from '@/geometry/rectangle';
import type { SceneNode } from '../../scene';
import { clonePickDisplayStyle } from '../display-style';
import type { StrokeDisplay } from '../element';
import { QGraphic } from '../graphic';
import { WeldModule } from '../merge-paths';
import type { PathElement } from '../path-element';
import { splitTextToLines } from './characters';
import { TextGlyphs } from './text-glyphs';
import { DEFAULT_TEXT, type TextStyle } from './text-style';

/** The letters of a text as nodes: one box around all of them, their strokes in the print view, and their weld. */
export abstract class TextNodes extends QGraphic {
  text = DEFAULT_TEXT;
  style!: TextStyle;
  inited = false;
  protected readonly weld = new WeldModule();
  #weldDisabled = false;
  /**
   * Holds the latest run only; whenReady hands it out, so a caller waits for the run that was
   * current when it asked.
   */
  #welding: Promise<void> = Promise.resolve();

  get glyphNodes(): readonly PathElement[] {
    return this.children as unknown as readonly PathElement[];
  }

  get isUppercase(): boolean {
    return this.style.isUppercase;
  }

  get textMixUppercase(): string {
    return this.isUppercase ? this.text.toUpperCase() : this.text;
  }

  /**
   * False while a weld is being computed, so computedSVG falls back to the single glyphs during
   * that time.
   */
  get canWeld(): boolean {
    return this.style.isWeld && !this.#weldDisabled && !this.weld.isWeldCompute && this.weld.weldSVG.length > 0;
  }

  /** What is seen: the welded outline or the single glyphs. */
  get computedSVG(): readonly PathElement[] {
    return this.canWeld ? (this.weld.weldSVG as PathElement[]) : this.glyphNodes;
  }

  get fillRule(): string {
    return this.computedSVG[0]?.fillRule ?? 'nonzero';
  }

  /**
   * Splits the text as typed; textMixUppercase is the variant that follows the uppercase style.
   */
  getLines(): string[] {
    return splitTextToLines(this.text);
  }

  get weldDisabled(): boolean {
    return this.#weldDisabled;
  }
  /** The text editing tool suspends welding while it edits. */
  set weldDisabled(value: boolean) {
    // The outline has to go first, as it would otherwise cover the glyphs that are being edited.
    if (value && this.style.isWeld) this.weldCancel();
    this.#weldDisabled = value;
    // Nobody waits for this run here; whenReady gives access to it.
    if (!value) void this.weldRun();
  }

  weldRun(): Promise<void> {
    return (this.#welding = this.#runWeld());
  }

  override whenReady(): Promise<void> {
    return this.#welding;
  }

  async #runWeld(): Promise<void> {
    if (!this.style.isWeld || this.#weldDisabled) return;
    // With nothing to weld, an outline left from earlier text would stay visible unless it is
    // dropped.
    if (!this.glyphNodes.length) {
      this.weldCancel();
      return;
    }
    // Remembered to tell a new outline from an old one after the run, since a failure is only
    // logged.
    const [previous] = this.weld.weldSVG;
    try {
      await this.weldOperation();
    } catch (error) {
      console.error('weld error:', error);
    }
    // The element may have been destroyed during the wait, and its nodes must not be touched then.
    if (this.destroyed) return;
    // A failed weld leaves the outline of the text as it was before: the glyphs are shown instead.
    if (previous && this.weld.weldSVG[0] === previous) this.weldCancel();
    else this.initWeldSVG();
  }

  weldOperation(): Promise<void> {
    // This call throws until the page supplies its font service; #runWeld catches that like any
    // failed weld.
    const isSingleLine = TextGlyphs.isSingleLineFont(this.style.fontFamily, this.style.fontSubfamily);
    this.recoverChildrenRender();
    return this.weld.weld(
      [...this.glyphNodes],
      this.worldTransform.clone(),
      !isSingleLine,
      clonePickDisplayStyle(this.displayStyle),
    );
  }

  /**
   * Does nothing unless there is an outline that may be shown, so welding suspended in the
   * meantime leaves the glyphs visible.
   */
  initWeldSVG(): void {
    const [welded] = this.weld.weldSVG;
    if (!welded || !this.canWeld) return;
    this.overlay = welded;
    this.disableChildrenRender();
    this.shouldRedrawStroke = true;
  }

  weldCancel(): void {
    this.weld.clear();
    this.recoverChildrenRender();
  }

  /**
   * Transparent nodes remain children, so the next weld still finds them.
   */
  disableChildrenRender(): void {
    for (const node of this.glyphNodes) node.alpha = 0;
  }

  recoverChildrenRender(): void {
    this.overlay = null;
    for (const node of this.glyphNodes) node.alpha = 1;
    this.shouldRedrawStroke = true;
  }

  /**
   * The weld has to finish before strokes are redrawn, because it decides which nodes computedSVG
   * returns.
   */
  override async asyncRenderComputeTask(): Promise<void> {
    await super.asyncRenderComputeTask();
    if (!this.style.isWeld || this.#weldDisabled) return;
    await this.weldRun();
    this.redrawStroke();
  }

  /**
   * Set only while restyle runs; at other times the bounds are measured afresh.
   */
  #box: Rectangle | null = null;

  /**
   * Copies the kept box, so a caller that changes the result doesn't change it for the nodes that
   * follow.
   */
  override getLocalBounds(out?: Rectangle): Rectangle {
    return this.#box ? (out ?? new Rectangle()).copyFrom(this.#box) : super.getLocalBounds(out);
  }

  /** Gradients and strokes of every node ask for the text's box, for which all nodes are measured. No style moves them. */
  protected restyle(nodes: readonly PathElement[], restyle: (node: PathElement) => void): void {
    // A nested call puts back the outer call's box rather than null, and does so even if a node
    // throws.
    const outer = this.#box;
    this.#box = this.getLocalBounds();
    try {
      for (const node of nodes) restyle(node);
    } finally {
      this.#box = outer;
    }
  }

  /**
   * The text has no stroke of its own, so reads give null and writes are ignored.
   */
  override get strokeDisplay(): StrokeDisplay | null {
    return null;
  }
  override set strokeDisplay(_value: StrokeDisplay | null) {}

  override _renderStrokeDisplay(): void {}

  /**
   * Includes the hidden glyphs of a welded text, as they become visible again when the weld is
   * cancelled.
   */
  protected get strokedNodes(): PathElement[] {
    return this.style.isWeld ? [...this.glyphNodes, ...(this.weld.weldSVG as PathElement[])] : [...this.glyphNodes];
  }

  override get shouldRedrawStroke(): boolean {
    return this._shouldRedrawStroke && this.glyphNodes.some(node => node.shouldRedrawStroke);
  }
  override set shouldRedrawStroke(value: boolean) {
    this._shouldRedrawStroke = value;
    // The base class sets it before there is a text.
    if (!value || !this.inited || !this.isPrintView) return;
    // A node gets the current box before it is marked, so that its redraw doesn't use an old one.
    this.restyle(this.strokedNodes, node => {
      this.#placeStroke(node);
      node.shouldRedrawStroke = true;
    });
  }

  override redrawStroke(): void {
    this.restyle(this.computedSVG, node => {
      this.#placeStroke(node);
      node.redrawStroke();
      node.shouldRedrawStroke = false;
    });
  }

  #placeStroke(node: PathElement): void {
    // A function and not a value, so that the parent is looked up at the time of use, even after a
    // move to another one.
    node.relativeParentTransform = () => this.parent?.worldTransform;
    const { parentBound, toParentPosition } = this.getTransformedLocalBoundInfo(node);
    const display = node.strokeDisplay ?? node;
    display.parentBounds = parentBound;
    display.toParentPosition = toParentPosition;
  }

  /** The text's box and a node's place in it, as large and as skewed as they are seen, but not turned. */
  getTransformedLocalBoundInfo(node: SceneNode) {
    // Without translation and rotation, scale and skew remain: a box of 10 by 5 in a text scaled
    // by 2 and turned by 30 degrees gives 20 by 10.
    const matrix = Matrix.from({ ...this.localTransform, tx: 0, ty: 0 }).rotate(-this.rotation);
    const { x, y, width, height } = this.getLocalBounds();
    const corner = matrix.apply({ x, y });
    return {
      parentBound: {
        x: corner.x,
        y: corner.y,
        width: width * Math.hypot(matrix.a, matrix.b),
        height: height * Math.hypot(matrix.c, matrix.d),
      },
      toParentPosition: matrix.apply({ x: node.x, y: node.y }),
    };
  }
}
