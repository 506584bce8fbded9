/*
 * Turns a text record into letter paths and keeps them in step with later records, transforms and
 * styling. `parseJSON` decides how much to redo: other outlines go through `updateText`, which
 * ends in `updateTextStyle`, while a mere layout change enters at the latter; metrics are then
 * taken from the result. Layout runs in the 72-point frame, so `scale.y` and `style.fontSize`
 * state the same size and have to change together. Welding runs asynchronously beside this, and
 * `computedSVG` chooses between welded outline and glyphs for strokes, bounds and export.
 */
import { isEqual } from 'lodash-es';
import { Bounds } from '@/geometry/bounds';
import { Matrix } from '@/geometry/matrix';
import type { PathData } from '@/geometry/path-data';
import type { PointLike } from '@/geometry/point';
import { Rectangle } from '@/geometry/rectangle';
import { DISPLAY_LIFE_CYCLE, DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { PaintType } from '../../enums';
import type { SceneNode } from '../../scene';
import { deepCopy, hasAnyKey, mergeDeep } from '../deep-copy';
import { clonePickDisplayStyle } from '../display-style';
import type { ElementRecord, StrokeDisplay, SvgDataOptions, SvgNode } from '../element';
import { newGradientTexture } from '../gradient';
import { QGraphic } from '../graphic';
import { createDisplayByType } from '../kinds';
import type { PathElement } from '../path-element';
import { WeldModule } from '../weld';
import { splitTextToLines } from './characters';
import { type GlyphSet, isEmptyGlyphSet } from './glyph-set';
import { formsOfLine } from './letter-forms';
import { LetterNodes } from './letter-nodes';
import type { CurveInfo } from './line-metrics';
import { TextGlyphs } from './text-glyphs';
import type { TextMetrics } from './text-metrics';
import { DEFAULT_TEXT, DEFAULT_TEXT_STYLE, type TextStyle } from './text-style';
import { REFERENCE_EM, REFERENCE_FONT_SIZE } from './text-units';

/**
 * Used twice: their presence in a record asks for new glyphs, and a changed value forbids taking
 * over old nodes.
 */
const FONT_KEYS = ['fontFamily', 'fontSubfamily', 'fontSource'] as const;
/** A change of these asks for other outlines. */
const GLYPHS_CHANGE = ['text', ...[...FONT_KEYS, 'fontSize', 'isUppercase'].map(key => `style.${key}`)];
/** A change of these only moves what is there. */
const LAYOUT_CHANGE = ['leading', 'letterSpacing', 'align', 'curveX', 'curveY', 'isWeld'] as const;
/**
 * The presence of one of these in a record passes the styling on to the nodes, even if the value
 * is the same as before.
 */
const NODE_FIELDS = [
  'isFill',
  'lineColor',
  'fillColor',
  'layerTag',
  'layerColor',
  'enableFill',
  'fill',
  'stroke',
  'viewType',
] as const;

/**
 * A text of one or more lines: one path for each character, laid out by `TextGlyphs` in a frame of 72 points. The
 * element's vertical scale carries the font size; stretching changes the horizontal one.
 */
export class TextElement extends QGraphic {
  text = DEFAULT_TEXT;
  /** As shown, so in capitals where the style asks for them. */
  lines: string[] = [];
  /**
   * Unset until the first record is read, which is why `parseJSON` and `toggleFill` test for it in
   * spite of its type.
   */
  style!: TextStyle;
  /**
   * The outlines behind the present nodes; `updateText` compares new ones with them to see which
   * nodes can stay.
   */
  fontData: GlyphSet | null = null;
  curveInfo: CurveInfo | null = null;
  /** Without the space after the last character of each line. */
  metrics: TextMetrics | null = null;
  /**
   * False while the constructor reads its first record: there is no earlier anchor to keep then,
   * and the nodes are not yet marked for new strokes.
   */
  inited = false;
  /** Where the alignment held the text before the last record was read. */
  anchorLocalX: number | undefined = undefined;
  isEditing = false;
  /** Its latest letters are still on their way. Size and place will change with them. */
  awaitsGlyphs = false;
  readonly #weld = new WeldModule();
  #weldDisabled = false;
  #welding: Promise<void> = Promise.resolve();
  #nodes = new LetterNodes();
  /** Measured once for all nodes while they are restyled. */
  #box: Rectangle | null = null;

  constructor(record: ElementRecord = {}) {
    super();
    this.type = DISPLAY_TYPE.TEXT;
    this.isClosePath = true;
    this.parseJSON(mergeDeep({ text: DEFAULT_TEXT, style: { ...DEFAULT_TEXT_STYLE } }, record));
    this.inited = true;
    // Has to follow `inited`, since the setter passes nothing on to the nodes before that.
    this.shouldRedrawStroke = true;
  }

  /**
   * The cast holds as long as nothing but glyph paths is added as a child; layout, styling and
   * welding all go through this list.
   */
  get glyphNodes(): readonly PathElement[] {
    return this.children as unknown as readonly PathElement[];
  }

  get isUppercase(): boolean {
    return this.style.isUppercase;
  }

  /**
   * Capitals can be longer than the text: "ß" becomes "SS". Positions in `lines` therefore need
   * not match those in `text`.
   */
  get textMixUppercase(): string {
    return this.isUppercase ? this.text.toUpperCase() : this.text;
  }

  /**
   * False while a weld is being computed, so the glyphs are shown until its result is there.
   */
  get canWeld(): boolean {
    return this.style.isWeld && !this.#weldDisabled && !this.#weld.isWeldCompute && this.#weld.weldSVG.length > 0;
  }

  /** What is seen: the welded outline or the single glyphs. */
  get computedSVG(): readonly PathElement[] {
    return this.canWeld ? (this.#weld.weldSVG as PathElement[]) : this.glyphNodes;
  }

  get fillRule(): string {
    return this.computedSVG[0]?.fillRule ?? 'nonzero';
  }

  getLines(): string[] {
    return splitTextToLines(this.text);
  }

  // ---- record

  override parseJSON(given: ElementRecord): void {
    const record = this.#withFontSizeOfTransform(given);
    // Has to be read before the metrics change further down. The next record overwrites it, so
    // `applyTextAnchorFixup` must run before another one is read.
    if (this.inited) this.anchorLocalX = this._getTextAnchorLocalX();
    if (record.width) this.width = record.width;
    if (record.height) this.height = record.height;
    super.parseJSON(record);

    const text: string = record.text ?? this.text;
    const style: Partial<TextStyle> = record.style ?? {};
    const current = this.style as TextStyle | undefined;
    // This comparison, the font check and the weld check below need the old style, so they come
    // before `this.style` is replaced.
    const styleChanged =
      !current || Object.entries(style).some(([key, value]) => !isEqual(current[key as keyof TextStyle], value));
    const isOtherFont = FONT_KEYS.some(key => key in style && style[key] !== current?.[key]);
    if (style.isWeld === false && current?.isWeld) this.weldCancel();
    this.style = { ...current, ...deepCopy(style) } as TextStyle;
    this.text = text;

    // Glyph keys count by being in the record, even with an unchanged value; layout keys also need
    // a style that differs. Nodes may be reused unless a font key got another value.
    if (hasAnyKey(record, GLYPHS_CHANGE)) this.updateText(!isOtherFont);
    else if (styleChanged && LAYOUT_CHANGE.some(key => key in style)) this.updateTextStyle();
    if (NODE_FIELDS.some(key => key in record)) {
      const { fillColor, lineColor, viewType } = this.config;
      const { isFill, layerTag, layerColor, enableFill } = this;
      this.parseNodeJSON({
        fillColor,
        lineColor,
        viewType,
        isFill,
        layerTag,
        layerColor,
        enableFill,
        ...clonePickDisplayStyle(record),
      });
    }
    this.updateMetrics();
    if (record.stroke?.gradient) this.updateGradientFill();
    if (this.isStrokeStyleVisible() && 'type' in record) this.shouldRedrawStroke = true;
  }

  /** Where a record says both, the size that the element gets wins over the one its style names. */
  #withFontSizeOfTransform(record: ElementRecord): ElementRecord {
    // A `scale.y` of 0.5 turns any named size into 72 * 0.5 = 36. Without a scale, the height
    // decides: a text 20 high at scale 1 that is given the height 10 also comes to 0.5. The
    // caller's record is not written to.
    if (!record.style || !('fontSize' in record.style)) return record;
    let scale = record.scale?.y;
    if (!scale && record.height && this.height) scale = (this.scale.y * record.height) / this.height;
    return scale ? { ...record, style: { ...record.style, fontSize: REFERENCE_FONT_SIZE * scale } } : record;
  }

  /** Without `glyphs`, the record says what is written but not how each letter is drawn. */
  override toJSON(container?: SceneNode | null, { glyphs = true }: { glyphs?: boolean } = {}): ElementRecord {
    // The glyph records get the same container, so their places are relative to it and not to the
    // text.
    return {
      ...super.toJSON(container),
      text: this.text,
      resolution: 1,
      style: { ...this.style },
      ...(glyphs && {
        fontData: deepCopy(this.fontData),
        charJSONs: this.glyphNodes.map(node => node.toJSON(container)),
      }),
      fillRule: this.fillRule,
    };
  }

  // ---- glyphs and layout

  updateText(reuse = false): void {
    const { fontFamily, fontSubfamily, fontSource, isUppercase, fontSize } = this.style;
    const { text } = this;
    // Outlines are asked for at one fixed size, whatever the style says, so a change of font size
    // needs no other outlines, just another scale.
    const request = { fontFamily, fontSubfamily, fontSource, text, fontSize: REFERENCE_EM, isUppercase };
    const glyphSet = TextGlyphs.measureText(request);
    if (isEmptyGlyphSet(glyphSet)) {
      // The text and style are already stored at this point, but the nodes, `lines`, `fontData`
      // and scale stay as they were, so the former letters remain visible.
      console.warn('No font has anything of this text:', text, fontFamily, fontSubfamily);
      return;
    }
    this.updateTextScaleByFontSize(fontSize);
    // Kept before `fontData` is replaced; the loop below compares old and new outlines.
    const drawn = this.fontData?.glyphData;
    this.fontData = glyphSet;
    this.lines = splitTextToLines(this.textMixUppercase);
    // Takes all nodes off so that they can be added again in reading order. Those to keep are
    // taken from `former`, and what is left there is destroyed after the loop: from HELLO to HELL
    // four nodes move over and the O goes.
    this.removeChildren();
    const former = this.#nodes;
    this.#nodes = new LetterNodes();
    for (const character of this.lines.flatMap(line => formsOfLine(line, glyphSet.glyphData).forms)) {
      if (!character) continue;
      const glyph = glyphSet.glyphData[character];
      if (!glyph) {
        console.warn('There is no valid glyph to create display object for', character, glyphSet.glyphData);
        continue;
      }
      // Until a letter's font has come, another sign stands for it.
      const isDrawn = reuse && drawn?.[character]?.dPath === glyph.dPath;
      const node = (isDrawn && former.take(character)) || this.#createGlyphNode(glyph.dPath);
      if (!node) continue;
      this.#nodes.add(character, node);
      this.addChild(node);
    }
    former.destroy();
    this.updateTextStyle();
  }

  updateTextScaleByFontSize(fontSize: number): void {
    const { x, y } = this.scale;
    const vertical = fontSize / REFERENCE_FONT_SIZE;
    // Keeps the stretch: a scale of (2, 1) at 36 points becomes (1, 0.5). A vertical scale of 0
    // has no ratio, so 1 is used.
    const horizontal = (y ? x / y : 1) * vertical;
    // A missing font size gives NaN and leaves the scale alone; an unchanged one saves redrawing
    // the strokes.
    if (!Number.isFinite(horizontal) || (horizontal === x && vertical === y)) return;
    this.scale.set(horizontal, vertical);
    this.shouldRedrawStroke = true;
  }

  updateTextStyle(): void {
    const { fontData, lines } = this;
    if (!fontData) return;
    // The real size is already in the element's scale; laying out with it too would apply it
    // twice.
    const style = { ...this.style, fontSize: REFERENCE_FONT_SIZE };
    TextGlyphs.updateGlyphPositions(this.glyphNodes, lines, fontData, style);
    // Bending follows the straight layout, and welding comes after both because it joins the nodes
    // where they then stand.
    this.curveInfo = TextGlyphs.updateTextCurveEffect(this, style, lines, fontData);
    if (!this.enableFill) this.addHitArea();
    if (this.style.isWeld) void this.weldRun();
    this.updateGradientFill();
  }

  updateGradientFill(): void {
    const { fill, stroke } = this.displayStyle ?? {};
    // A gradient spans the whole text, so after a change of layout even letters that did not move
    // need their colours drawn again.
    if (this.isFillStyleVisible() && fill?.paintType === PaintType.GRADIENT)
      this.#restyle(this.glyphNodes, node => node.reDraw());
    if (this.isStrokeStyleVisible() && stroke?.paintType === PaintType.GRADIENT) this.shouldRedrawStroke = true;
  }

  updateMetrics(): void {
    this.metrics = this.fontData && TextGlyphs.measureTextDisplay(this, true);
  }

  createSVGPathNode(record?: ElementRecord): PathElement | undefined {
    const node = createDisplayByType<PathElement>(DISPLAY_TYPE.PATH, record);
    if (node) node.interactive = false;
    return node;
  }

  #createGlyphNode(dPath: string): PathElement | undefined {
    const node = this.createSVGPathNode();
    if (!node) return undefined;
    // A gradient spans the whole text.
    node.setSharedFillTexture(() => (this.fillTexture ??= newGradientTexture()));
    // As with the fill, the texture is created on first need and then shared by all glyph nodes.
    node.setSharedStrokeTexture(() => (this.strokeTexture ??= newGradientTexture()));
    // A function, so the parent is looked up at the time of use and a move to another parent takes
    // effect.
    node.relativeParentTransform = () => this.parent?.worldTransform;
    node.useParentBoundForGradient = true;
    const { isFill, layerColor, layerTag, config, enableFill } = this;
    node.parseJSON({
      ...config,
      dPath,
      isFill,
      layerColor,
      layerTag,
      enableFill,
      ...clonePickDisplayStyle(this.displayStyle),
    });
    node.shouldRedrawStroke = true;
    return node;
  }

  // ---- size and place

  /** The user has scaled, moved or turned the element. */
  transformCommit(): void {
    this.converHeightToFontSize();
    this.updateMetrics();
    this.shouldRedrawStroke = true;
  }

  converHeightToFontSize(): void {
    // The reverse of `updateTextScaleByFontSize`: a vertical scale of 0.5 is stored as 36. The
    // horizontal scale has no say.
    this.style.fontSize = REFERENCE_FONT_SIZE * this.scale.y;
  }

  /**
   * Distance from the left edge with the font scale applied: 0 for left, half the advance width
   * for centre, all of it for right. Without metrics it is 0.
   */
  _getTextAnchorLocalX(): number {
    const { metrics, style } = this;
    if (!metrics || !style.align || style.align === 'left') return 0;
    const width = metrics.advWidth * metrics.fontScale;
    return style.align === 'center' ? width / 2 : width;
  }

  /** After a change of content: keeps a centred text on its centre and a right-aligned one on its right edge. */
  applyTextAnchorFixup(): void {
    if (this.anchorLocalX === undefined || !this.metrics) return;
    const anchor = this._getTextAnchorLocalX();
    const { a, b } = this.localTransform;
    // Dividing by the font scale leads back to local units, and `a` and `b` turn the shift into
    // the parent's axes. A centred text growing from 10 to 30 shifts by 5 - 15 = -10; at scale 2
    // and 90 degrees that moves y by -20.
    const shift = (this.anchorLocalX - anchor) / this.metrics.fontScale;
    if (shift) this.parseJSON({ x: this.x + a * shift, y: this.y + b * shift });
    // Makes a second call without a new record shift nothing.
    this.anchorLocalX = anchor;
  }

  /**
   * Takes a point in local coordinates and answers for the whole box, so gaps between letters
   * count as hits.
   */
  override containsPoint(point: PointLike): boolean {
    return this.getLocalBounds().contains(point.x, point.y);
  }

  override isVaild(): boolean {
    return this.isEditing || ((this.width > 0 || this.height > 0) && this.text.trim() !== '');
  }

  // ---- weld

  get weldDisabled(): boolean {
    return this.#weldDisabled;
  }
  /** The text editing tool suspends welding while it edits. */
  set weldDisabled(value: boolean) {
    if (value && this.style.isWeld) this.weldCancel();
    this.#weldDisabled = value;
    if (!value) void this.weldRun();
  }

  /**
   * Remembers the latest run for `whenReady`. An error of the weld itself is logged inside the run
   * and does not reject this promise.
   */
  weldRun(): Promise<void> {
    return (this.#welding = this.#runWeld());
  }

  override whenReady(): Promise<void> {
    return this.#welding;
  }

  async #runWeld(): Promise<void> {
    if (!this.style.isWeld || this.#weldDisabled) return;
    if (!this.glyphNodes.length) {
      this.weldCancel();
      return;
    }
    // Kept for its identity: if the same node is still first after the wait, no new outline has
    // come.
    const [previous] = this.#weld.weldSVG;
    try {
      await this.weldOperation();
    } catch (error) {
      console.error('weld error:', error);
    }
    // The element may have been destroyed during the wait; its nodes must not be touched then.
    if (this.destroyed) return;
    // A failed weld leaves the outline of the text as it was before: the glyphs are shown instead.
    if (previous && this.#weld.weldSVG[0] === previous) this.weldCancel();
    else this.initWeldSVG();
  }

  weldOperation(): Promise<void> {
    const isSingleLine = TextGlyphs.isSingleLineFont(this.style.fontFamily, this.style.fontSubfamily);
    // Shows the glyphs at once, since the outline still held belongs to the former content. The
    // list and the transform are handed over as copies, so later changes do not reach the running
    // weld.
    this.recoverChildrenRender();
    return this.#weld.weld(
      [...this.glyphNodes],
      this.worldTransform.clone(),
      !isSingleLine,
      clonePickDisplayStyle(this.displayStyle),
    );
  }

  initWeldSVG(): void {
    const [welded] = this.#weld.weldSVG;
    // Asked again after the wait, because welding may have been switched off or restarted
    // meanwhile; a late result must not hide the glyphs.
    if (!welded || !this.canWeld) return;
    this.overlay = welded;
    this.disableChildrenRender();
    this.shouldRedrawStroke = true;
  }

  weldCancel(): void {
    this.#weld.clear();
    this.recoverChildrenRender();
  }

  disableChildrenRender(): void {
    // Hidden but not removed: the glyphs stay children, so layout and the next weld still find
    // them.
    for (const node of this.glyphNodes) node.alpha = 0;
  }

  recoverChildrenRender(): void {
    this.overlay = null;
    for (const node of this.glyphNodes) node.alpha = 1;
    this.shouldRedrawStroke = true;
  }

  override async asyncRenderComputeTask(): Promise<void> {
    await super.asyncRenderComputeTask();
    if (!this.style.isWeld || this.#weldDisabled) return;
    // The strokes wait for the weld, because `redrawStroke` draws them on whichever nodes are
    // visible by then.
    await this.weldRun();
    this.redrawStroke();
  }

  // ---- one box for all nodes

  override getLocalBounds(out?: Rectangle): Rectangle {
    // Hands out a copy, so a caller that changes its rectangle does not alter the box for the
    // nodes still to come.
    return this.#box ? (out ?? new Rectangle()).copyFrom(this.#box) : super.getLocalBounds(out);
  }

  /** Gradients and strokes of every node ask for the text's box, for which all nodes are measured. No style moves them. */
  #restyle(nodes: readonly PathElement[], restyle: (node: PathElement) => void): void {
    // Calls may be nested: the inner one restores the outer box. `finally` does so after an error
    // too; otherwise the text would go on reporting an outdated size.
    const outer = this.#box;
    this.#box = this.getLocalBounds();
    try {
      for (const node of nodes) restyle(node);
    } finally {
      this.#box = outer;
    }
  }

  // ---- strokes of the print view: each node has its own

  override get strokeDisplay(): StrokeDisplay | null {
    // The text has no stroke display of its own, so the accessors and the render method below
    // switch off that of the base class.
    return null;
  }
  override set strokeDisplay(_value: StrokeDisplay | null) {}

  override _renderStrokeDisplay(): void {}

  /**
   * Includes the welded outline even while the glyphs are shown, so both carry the same style when
   * one takes the place of the other.
   */
  get #strokedNodes(): PathElement[] {
    return this.style.isWeld ? [...this.glyphNodes, ...(this.#weld.weldSVG as PathElement[])] : [...this.glyphNodes];
  }

  override get shouldRedrawStroke(): boolean {
    // An empty text has no node to ask and so reports false, whatever the flag says.
    return this._shouldRedrawStroke && this.glyphNodes.some(node => node.shouldRedrawStroke);
  }
  override set shouldRedrawStroke(value: boolean) {
    // During the base constructor the private fields do not exist yet, and reading one would
    // throw. The check of `inited` therefore has to stay ahead of `#restyle`.
    this._shouldRedrawStroke = value;
    // The base class sets it before there is a text.
    if (!value || !this.inited || !this.isPrintView) return;
    this.#restyle(this.#strokedNodes, node => {
      this.#placeStroke(node);
      node.shouldRedrawStroke = true;
    });
  }

  override redrawStroke(): void {
    this.#restyle(this.computedSVG, node => {
      // Box and place come first, as the stroke is drawn from them.
      this.#placeStroke(node);
      node.redrawStroke();
      node.shouldRedrawStroke = false;
    });
  }

  #placeStroke(node: PathElement): void {
    node.relativeParentTransform = () => this.parent?.worldTransform;
    const { parentBound, toParentPosition } = this.getTransformedLocalBoundInfo(node);
    const display = node.strokeDisplay ?? node;
    display.parentBounds = parentBound;
    display.toParentPosition = toParentPosition;
  }

  /** The text's box and a node's place in it, as large and as skewed as they are seen, but not turned. */
  getTransformedLocalBoundInfo(node: SceneNode) {
    // Taking the rotation out again leaves scale and skew: for a text at scale 2 turned by 90
    // degrees, a box 30 wide counts as 60, and a node at x = 10 lies at 20.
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

  // ---- what the visible nodes answer

  override highlightBound(event?: unknown): void {
    this.isHighlight = true;
    for (const node of this.computedSVG) {
      node.config.hoverColor = this.hoverColor;
      node.highlightBound(event);
    }
  }

  override reset(): void {
    this.isHighlight = false;
    for (const node of this.computedSVG) node.reset();
  }

  override addOutline(path: PathData): void {
    // The paths hold coordinates of their own letter; the local transform puts them in their place
    // within the text.
    for (const node of this.computedSVG) path.addString(node.dPath, node.localTransform);
  }

  override getRealPoints(container?: SceneNode | null): PointLike[][] {
    return this.computedSVG.flatMap(node => node.getRealPoints(container));
  }

  override getRealBounds(bounds = new Bounds()): Bounds {
    for (const node of this.computedSVG) node.getRealBounds(bounds);
    return bounds;
  }

  override getStrokeRealBounds(): Bounds {
    const bounds = new Bounds();
    for (const node of this.computedSVG) bounds.addBounds(node.getStrokeRealBounds());
    return bounds;
  }

  override getStrokeBounds(skipUpdate?: unknown, rect?: Rectangle): Rectangle {
    // Without visible nodes the union would be empty, so the base class answers.
    if (!this.computedSVG.length) return super.getStrokeBounds(skipUpdate, rect);
    const bounds = new Bounds();
    for (const node of this.computedSVG) {
      const box = node.getStrokeBounds(skipUpdate);
      // A space has no place of its own.
      if (box.width || box.height) bounds.addRectangle(box);
    }
    return bounds.getRectangle(rect);
  }

  override getSVGData(options: SvgDataOptions = {}): SvgNode {
    // The children sit inside the group, so they are placed relative to the text; the caller's
    // matrix is dropped for them.
    const inner = { ...options, relMat: undefined, relativeObj: this };
    return {
      ...super.getSVGData(options),
      tag: 'g',
      children: this.computedSVG.map(node => node.getSVGData(inner)),
    };
  }

  override willExportAsSVGPath(): boolean {
    return this.isPrintView;
  }

  parseNodeJSON(record: ElementRecord): void {
    this.#restyle(this.#strokedNodes, node => node.parseJSON(record));
  }

  override reDraw(): void {
    this.#restyle(this.#strokedNodes, node => node.reDraw());
  }

  override toggleFill(isFill = this.isFill): void {
    this.isFill = isFill;
    // The base class calls it while it reads the first record, before there is a style.
    if (!this.style) return;
    // The welded nodes take over the present colours before they are toggled, since toggling draws
    // with what they hold.
    for (const node of this.#weld.weldSVG as PathElement[]) {
      node.layerColor = this.layerColor;
      Object.assign(node.config, this.config);
    }
    this.#restyle(this.#strokedNodes, node => node.toggleFill(isFill));
  }

  override end(): void {
    this.done();
  }

  override done(): void {
    this.emit(DISPLAY_LIFE_CYCLE.DRAW_DONE, this);
  }

  /** Removes and destroys all glyph nodes. */
  destroyChildren(): void {
    for (const node of this.removeChildren()) node.destroy();
    // A fresh store, or the next `updateText` could take destroyed nodes for letters that stay.
    this.#nodes = new LetterNodes();
  }

  override destroy(options?: unknown): void {
    // A second call ends here, so the base class and the weld are torn down once.
    if (this.destroyed) return;
    super.destroy(options);
    this.#weld.clear();
  }
}
