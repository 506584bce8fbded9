/*
 * Draws a guide line with a number beside it and keeps two descriptions of its place in step: the
 * offset in the viewport's units and the node's position on the stage. A config change runs
 * through parseConfig to draw, which derives color, cursor, hit area, label and position from the
 * config. During a drag the flow turns round: the pointer handlers don't move the node, they read
 * the position it already has and write it back as the offset.
 */
import type { PointLike } from '@/geometry/point';
import { Rectangle } from '@/geometry/rectangle';
import { GraphicsNode, LabelNode } from '../../scene';
import { roundLabel } from '../shared/labels';
import type { CanvasViewport } from './canvas-viewport';

/** Stored in projects. */
export const GuideOrientation = { VERTICAL: 'vertical', HORIZONTAL: 'horizontal' } as const;
export type GuideOrientation = (typeof GuideOrientation)[keyof typeof GuideOrientation];

export const GuideLineStatus = { NORMAL: 'NORMAL', HOVER: 'HOVER', ACTIVE: 'ACTIVE', DELETE: 'DELETE' } as const;
export type GuideLineStatus = (typeof GuideLineStatus)[keyof typeof GuideLineStatus];

export interface GuideCursors {
  vertical?: string;
  horizontal?: string;
  remove?: string;
  default?: string;
}

export interface RulerGuideConfig {
  orientation: GuideOrientation;
  /** In the viewport's units: x of a vertical guide, y of a horizontal one. */
  offset: number;
  status: GuideLineStatus;
  /**
   * Divides the offset to give the label's number, so it must not be 0.
   */
  pixelPerUnit: number;
  unit: string;
  fractionDigits: number;
  cursorConfig: GuideCursors;
  labelStyle: { fontSize: number };
  color: number;
  width: number;
  hoverColor: number;
  hoverWidth: number;
  activeColor: number;
  activeWidth: number;
  hitAreaWidth: number;
}

export const RULER_GUIDE_DEFAULTS: RulerGuideConfig = {
  orientation: GuideOrientation.VERTICAL,
  offset: 0,
  status: GuideLineStatus.NORMAL,
  pixelPerUnit: 1,
  unit: 'mm',
  fractionDigits: 1,
  cursorConfig: { vertical: 'ew-resize', horizontal: 'ns-resize', remove: 'not-allowed', default: 'default' },
  labelStyle: { fontSize: 11 },
  color: 0x4f9be8,
  width: 1,
  hoverColor: 0x1f7ae0,
  hoverWidth: 1,
  activeColor: 0xe0561f,
  activeWidth: 1,
  hitAreaWidth: 9,
};

const LABEL_DISTANCE = 10;

/** A guide that was pulled out of a ruler. It lies on the stage, across the whole view, at a fixed place of the work area. */
export class RulerGuideLine extends GraphicsNode {
  readonly guideLine = this.addChild(new GraphicsNode());
  readonly label = this.addChild(new LabelNode());
  readonly config: RulerGuideConfig;
  /**
   * Set by draw. updateLabel reads labelVisible from it, so draw must have run first; the
   * constructor sees to that.
   */
  drawInfo!: { width: number; color: number; cursor: string; labelVisible: boolean };
  /**
   * The status at the press, null between drags. #hover reads it, so a drag begun as ACTIVE keeps
   * its look until the release.
   */
  dragBeginStatus: GuideLineStatus | null = null;
  /** Whether a press at a place of the stage is meant for guides. */
  isFree: (place: PointLike) => boolean = () => true;

  constructor(
    readonly viewport: CanvasViewport,
    config: Partial<RulerGuideConfig>,
  ) {
    super();
    // The merge is shallow: a given cursorConfig or labelStyle replaces the default one whole. A
    // cursor entry missing from it ends as 'default' in getDrawInfo.
    this.config = { ...RULER_GUIDE_DEFAULTS, ...config };
    this.interactive = true;
    this.interactiveChildren = false;
    // In the middle of a pixel it is sharp.
    this.guideLine.position.set(0.5);
    this.draw();
  }

  get isVertical(): boolean {
    return this.config.orientation === GuideOrientation.VERTICAL;
  }

  /**
   * Changes the config object in place, so holders of getConfig's result see it too. The redraw
   * sets the position from the offset again; a position not yet written back by updateOffsetByPos
   * is lost.
   */
  parseConfig(config: Partial<RulerGuideConfig>): void {
    Object.assign(this.config, config);
    this.draw();
  }

  getConfig(): RulerGuideConfig {
    return this.config;
  }

  getDrawInfo() {
    const { config } = this;
    const { status, cursorConfig, orientation } = config;
    const [width, color] =
      status === GuideLineStatus.HOVER
        ? [config.hoverWidth, config.hoverColor]
        : status === GuideLineStatus.ACTIVE
          ? [config.activeWidth, config.activeColor]
          : [config.width, config.color];
    // The orientation's value is itself a key of cursorConfig: 'vertical' finds 'ew-resize'.
    // DELETE changes the cursor and shows the label, but keeps the normal width and color.
    const cursor = cursorConfig[status === GuideLineStatus.DELETE ? 'remove' : orientation] ?? 'default';
    return { width, color, cursor, labelVisible: status !== GuideLineStatus.NORMAL };
  }

  draw(): void {
    const { isVertical, config } = this;
    const { width, color, cursor } = (this.drawInfo = this.getDrawInfo());
    const [from, to] = this.getLinePoints();
    this.guideLine.clear().lineStyle({ width, color, native: true }).moveTo(from.x, from.y).lineTo(to.x, to.y);
    const area = this.getHitArea();
    // The point arrives in the guide's own coordinates, while isFree expects a place on the stage.
    // isFree is looked up at each test, so replacing it needs no redraw; the rectangle is fixed
    // here, so a new screen size does.
    this.hitArea = { contains: (x, y) => area.contains(x, y) && this.isFree(this.toGlobal({ x, y })) };
    this.cursor = cursor;
    this.label.setStyle({ ...config.labelStyle, fill: color });
    this.label.rotation = isVertical ? 0 : -Math.PI / 2;
    if (isVertical) this.label.position.set(LABEL_DISTANCE, 0);
    else this.label.position.set(0, -LABEL_DISTANCE);
    this.updateLabel();
    this.updatePosByOffset();
  }

  updateLabel(): void {
    const { offset, pixelPerUnit, fractionDigits } = this.config;
    // With offset 250 and pixelPerUnit 10, roundLabel gets 25.
    this.label.text = String(roundLabel(offset / pixelPerUnit, fractionDigits));
    this.label.visible = this.drawInfo.labelVisible;
  }

  /**
   * The points are in the guide's own coordinates. For a screen of 1000 by 800 a vertical line
   * ends at (0, 800), a horizontal one at (1000, 0).
   */
  getLinePoints(orientation = this.config.orientation): [PointLike, PointLike] {
    const { screenWidth, screenHeight } = this.viewport;
    const end = orientation === GuideOrientation.VERTICAL ? { x: 0, y: screenHeight } : { x: screenWidth, y: 0 };
    return [{ x: 0, y: 0 }, end];
  }

  /**
   * The area is centred on the line: a width of 9 reaches from -4.5 to 4.5 across it.
   */
  getHitArea(orientation = this.config.orientation, width = this.config.hitAreaWidth): Rectangle {
    const [, { x, y }] = this.getLinePoints(orientation);
    return orientation === GuideOrientation.VERTICAL
      ? new Rectangle(-width / 2, 0, width, y)
      : new Rectangle(0, -width / 2, x, width);
  }

  viewportLen2GlobalLen(length: number): number {
    return length * this.viewport.scale.x;
  }

  /** The drawn line on the screen. */
  getRealBounds(): Rectangle {
    const [, { x, y }] = this.getLinePoints();
    return new Rectangle(this.x, this.y, x, y);
  }

  // ---- place

  updatePosByOffset(): void {
    const { offset } = this.config;
    // Both coordinates get the offset because only the one across the guide is kept. The other
    // becomes 0, so the line starts at the edge of the view.
    const { x, y } = this.viewport.toGlobal({ x: offset, y: offset });
    if (this.isVertical) this.position.set(x, 0);
    else this.position.set(0, y);
  }
  updatePosByFrame(): void {
    this.updatePosByOffset();
  }

  /**
   * A viewportPoint wins over a globalPoint, and without either the guide's own position counts as
   * the stage point. Only the offset changes; neither the line nor the label is redrawn.
   */
  updateOffsetByPos({ viewportPoint, globalPoint }: { viewportPoint?: PointLike; globalPoint?: PointLike } = {}): void {
    const { x, y } = viewportPoint ?? this.viewport.toLocal(globalPoint ?? this.position);
    this.config.offset = this.isVertical ? x : y;
  }

  // ---- pointer

  onPointerDown(): void {
    this.updateLabel();
    this.dragBeginStatus = this.config.status;
  }
  onPointerMove(): void {
    this.updateOffsetByPos();
    this.updateLabel();
  }
  onPointerUp(): void {
    // Takes the final position into the offset before the drag counts as over.
    this.onPointerMove();
    this.dragBeginStatus = null;
  }
  onPointerOver(): void {
    this.#hover(GuideLineStatus.HOVER);
  }
  onPointerOut(): void {
    this.#hover(GuideLineStatus.NORMAL);
  }
  #hover(status: GuideLineStatus): void {
    const { ACTIVE } = GuideLineStatus;
    // Both tests are needed: the first guards a guide that is ACTIVE now, the second one whose
    // status changed after the press.
    if (this.config.status !== ACTIVE && this.dragBeginStatus !== ACTIVE) this.parseConfig({ status });
  }
}
