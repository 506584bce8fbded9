import { has, isEqual } from 'lodash-es';
import { Bounds } from '@/geometry/bounds';
import type { PointLike } from '@/geometry/point';
import { Rectangle } from '@/geometry/rectangle';
import { DISPLAY_LIFE_CYCLE, DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import { PaintType } from '../../enums';
import { Picture, type SceneNode } from '../../scene';
import { deepCopy, mergeDeep } from '../deep-copy';
import { clonePickDisplayStyle } from '../display-style';
import type { ElementRecord, SvgDataOptions, SvgNode } from '../element';
import { createDisplayByType } from '../kinds';
import type { PathElement } from '../path-element';
import { createSurface } from '../surface';
import { splitTextToLines } from './characters';
import { isEmptyGlyphSet, type GlyphSet } from './glyph-set';
import { formsOfLine } from './letter-forms';
import { TextGlyphs } from './text-glyphs';
import { REFERENCE_EM, REFERENCE_FONT_SIZE, type CurveInfo, type TextMetrics } from './text-metrics';
import { DEFAULT_TEXT, DEFAULT_TEXT_STYLE, type TextStyle } from './text-style';
import { TextNodes } from './text-nodes';

/** A change of these asks for other outlines. */
const NO_REUSE_KEYS = ['style.fontFamily', 'style.fontSubfamily', 'style.fontSource'] as const;
const GLYPHS_CHANGE = [...NO_REUSE_KEYS, 'text', 'style.fontSize', 'style.isUppercase'] as const;
/** A change of these only moves what is there. */
const LAYOUT_CHANGE = ['leading', 'letterSpacing', 'align', 'curveX', 'curveY', 'isWeld'] as const;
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
export class TextElement extends TextNodes {
  /** As shown, so in capitals where the style asks for them. */
  lines: string[] = [];
  fontData: GlyphSet | null = null;
  curveInfo: CurveInfo | null = null;
  /** Without the space after the last character of each line. */
  metrics: TextMetrics | null = null;
  /** Where the alignment held the text before the last record was read. */
  anchorLocalX: number | undefined = undefined;
  isEditing = false;
  /** By character, so that typing builds only what is new. */
  #nodes = new Map<string, PathElement[]>();

  constructor(record: ElementRecord = {}) {
    super();
    this.type = DISPLAY_TYPE.TEXT;
    this.isClosePath = true;
    this.parseJSON(mergeDeep({ text: DEFAULT_TEXT, style: { ...DEFAULT_TEXT_STYLE } }, record));
    this.inited = true;
    this.shouldRedrawStroke = true;
  }

  // ---- record

  override parseJSON(given: ElementRecord): void {
    const record = this.#withFontSizeOfTransform(given);
    if (this.inited) this.anchorLocalX = this._getTextAnchorLocalX();
    if (record.width) this.width = record.width;
    if (record.height) this.height = record.height;
    super.parseJSON(record);

    const text: string = record.text ?? this.text;
    const style: Partial<TextStyle> = record.style ?? {};
    const current = this.style as TextStyle | undefined;
    const styleChanged =
      !current || Object.entries(style).some(([key, value]) => !isEqual(current[key as keyof TextStyle], value));
    const reuse = !NO_REUSE_KEYS.some(path => {
      const key = path.slice('style.'.length) as keyof TextStyle;
      return has(record, path) && style[key] !== current?.[key];
    });
    if (style.isWeld === false && current?.isWeld) this.weldCancel();
    this.style = { ...current, ...deepCopy(style) } as TextStyle;
    this.text = text;

    if (GLYPHS_CHANGE.some(path => has(record, path))) this.updateText(reuse);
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
    if (!record.style || !('fontSize' in record.style)) return record;
    let scale = record.scale?.y;
    if (!scale && record.height && this.height) scale = (this.scale.y * record.height) / this.height;
    return scale ? { ...record, style: { ...record.style, fontSize: REFERENCE_FONT_SIZE * scale } } : record;
  }

  /** Without `glyphs`, the record says what is written but not how each letter is drawn. */
  override toJSON(container?: SceneNode | null, { glyphs = true }: { glyphs?: boolean } = {}): ElementRecord {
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
    const request = { fontFamily, fontSubfamily, fontSource, text, fontSize: REFERENCE_EM, isUppercase };
    const glyphSet = TextGlyphs.measureText(request);
    if (isEmptyGlyphSet(glyphSet)) {
      console.warn('无法获取到对应文字信息', text, fontFamily, fontSubfamily);
      return;
    }
    this.updateTextScaleByFontSize(fontSize);
    const drawn = this.fontData?.glyphData;
    this.fontData = glyphSet;
    this.lines = splitTextToLines(this.textMixUppercase);
    this.removeChildren();
    const previous = this.#nodes;
    this.#nodes = new Map();
    // They are taken from the end: a letter that stays keeps its node, and its place in the drawing.
    for (const nodes of previous.values()) nodes.reverse();
    for (const character of this.lines.flatMap(line => formsOfLine(line, glyphSet.glyphData).forms)) {
      if (!character) continue;
      const glyph = glyphSet.glyphData[character];
      if (!glyph) {
        console.warn('There is no valid glyph to create display object for', character, glyphSet.glyphData);
        continue;
      }
      // Until a letter's font has come, another sign stands for it.
      const isDrawn = reuse && drawn?.[character]?.dPath === glyph.dPath;
      const node = (isDrawn && previous.get(character)?.pop()) || this.#createGlyphNode(glyph.dPath);
      if (!node) continue;
      const known = this.#nodes.get(character);
      if (known) known.push(node);
      else this.#nodes.set(character, [node]);
      this.addChild(node);
    }
    for (const nodes of previous.values()) for (const node of nodes) node.destroy();
    this.updateTextStyle();
  }

  updateTextScaleByFontSize(fontSize: number): void {
    const { x, y } = this.scale;
    const vertical = fontSize / REFERENCE_FONT_SIZE;
    const horizontal = (y ? x / y : 1) * vertical;
    if (!Number.isFinite(horizontal) || (horizontal === x && vertical === y)) return;
    this.scale.set(horizontal, vertical);
    this.shouldRedrawStroke = true;
  }

  updateTextStyle(): void {
    const { fontData, lines } = this;
    if (!fontData) return;
    const style = { ...this.style, fontSize: REFERENCE_FONT_SIZE };
    TextGlyphs.updateGlyphPositions(this.glyphNodes, lines, fontData, style);
    this.curveInfo = TextGlyphs.updateTextCurveEffect(this, style, lines, fontData);
    if (!this.enableFill) this.addHitArea();
    if (this.style.isWeld) void this.weldRun();
    this.updateGradientFill();
  }

  updateGradientFill(): void {
    const { fill, stroke } = this.displayStyle ?? {};
    if (this.isFillStyleVisible() && fill?.paintType === PaintType.GRADIENT)
      this.restyle(this.glyphNodes, node => node.reDraw());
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
    node.setSharedFillTexture(() => (this.fillTexture ??= newTexture('text create fillTexture')));
    node.setSharedStrokeTexture(() => (this.strokeTexture ??= newTexture('text create strokeTexture')));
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
    this.style.fontSize = REFERENCE_FONT_SIZE * this.scale.y;
  }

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
    const shift = (this.anchorLocalX - anchor) / this.metrics.fontScale;
    if (shift) this.parseJSON({ x: this.x + a * shift, y: this.y + b * shift });
    this.anchorLocalX = anchor;
  }

  override containsPoint(point: PointLike): boolean {
    return this.getLocalBounds().contains(point.x, point.y);
  }

  override isVaild(): boolean {
    return this.isEditing || ((this.width > 0 || this.height > 0) && this.text.trim() !== '');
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
    this.restyle(this.strokedNodes, node => node.parseJSON(record));
  }

  override reDraw(): void {
    this.restyle(this.strokedNodes, node => node.reDraw());
  }

  override toggleFill(isFill = this.isFill): void {
    this.isFill = isFill;
    // The base class calls it while it reads the first record, before there is a style.
    if (!this.style) return;
    for (const node of this.weld.weldSVG as PathElement[]) {
      node.layerColor = this.layerColor;
      Object.assign(node.config, this.config);
    }
    this.restyle(this.strokedNodes, node => node.toggleFill(isFill));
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
    this.#nodes.clear();
  }

  override destroy(options?: unknown): void {
    if (this.destroyed) return;
    super.destroy(options);
    this.weld.clear();
    this.#nodes.clear();
  }
}

function newTexture(message: string): Picture {
  console.log(message);
  const surface = createSurface();
  return new Picture(surface, surface.width, surface.height);
}
