/*
 * Turns texts into paths by two routes. For single strokes, it renders each selected text as an
 * upright black picture and later takes traced paths back, mapping picture pixels onto the text
 * through the scale and padding that travel with each result. For a weld, it collects the letter
 * outlines and a record for the resulting path, without changing the canvas itself. Only the
 * method that lays down the strokes adds elements, groups and selects them, and writes a log
 * entry.
 */
import { nanoid } from 'nanoid';
import { Matrix } from '@/geometry/matrix';
import { toRowMajor } from '@/geometry/path-kit';
import type { PointLike } from '@/geometry/point';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { ElementRecord, SceneElement } from '../contracts';
import { BOOL_OP, OPERATION_TYPE } from '../enums';
import { pickInheritableAttributes } from '../model/inherited-attributes';
import { createDisplayByType } from '../model/kinds';
import type { BooleanInput, PathTriple } from './boolean-operations';
import type { QCanvas } from './q-canvas';

/** Letters are traced well from this many pixels on. */
const SHORTER_SIDE = 200;
/**
 * Shifts the letters within the picture, so it is handed out with each shot and subtracted again
 * when the stroke is placed.
 */
const SHOT_PADDING = 10;

export interface TextShot {
  imageData: ImageData;
  id: string;
  /** Pixels for each unit of the text's own coordinates. */
  scale: PointLike;
  padding: number;
}

/**
 * The path is in picture pixels. The id, scale and padding have to be those of the shot, or the
 * stroke misses its text.
 */
export interface TracedText {
  path: string;
  id: string;
  scale: PointLike;
  padding: number;
}

/** Single strokes for texts in outline fonts, and what a weld of their letters starts from. */
export class TextOutlinesMixin {
  /** Pictures of the selected texts for the tracer; none when anything else is selected. */
  async textScreenShotToSingleLine(this: QCanvas): Promise<TextShot[]> {
    const texts = this.selected;
    if (!texts.length || texts.some(({ type }) => type !== DISPLAY_TYPE.TEXT)) return [];
    const shots = await Promise.all(
      texts.map(async text => {
        const copy = createDisplayByType<SceneElement>(DISPLAY_TYPE.TEXT, {
          ...text.toJSON(this.viewport),
          isFill: true,
          layerTag: '#000000',
          layerColor: '#000000',
        });
        if (!copy) return [];
        // Drops the text's own rotation, scaling and position, so that only scale and padding
        // separate the picture from the text's coordinates.
        copy.setFromMatrix(new Matrix());
        const { width, height } = copy.getBounds();
        const shorter = Math.min(width, height);
        // Only small texts are enlarged: 150 by 50 gets the factor 4 and becomes 600 by 200. A box
        // with a side of zero is left alone, as it would give an infinite factor.
        if (shorter > 0 && shorter < SHORTER_SIDE) copy.scale.set(SHORTER_SIDE / shorter);
        try {
          const { imageData } = await this.getDisplayRenderData(copy, { resolution: 1, padding: SHOT_PADDING });
          const { x, y } = copy.scale;
          return [{ imageData, id: text.id, scale: { x, y }, padding: SHOT_PADDING }];
        } finally {
          // Runs even if rendering fails, so no copy is left behind; the error still rejects the
          // whole call.
          copy.destroy();
        }
      }),
    );
    return shots.flat();
  }

  /** Lays the traced strokes over their texts, which stay as they are. */
  addSingleLineTextToVp(this: QCanvas, results: readonly TracedText[]): void {
    const byGroup = new Map<string, SceneElement[]>();
    for (const { path, id, scale, padding } of results) {
      // The text is looked up only now, so a result is skipped if its text is gone or its path is
      // blank.
      const text = path?.trim() ? this.getElementById(id) : undefined;
      if (!text) continue;
      // The name and group tag are left out so that the stroke doesn't join the text's own group;
      // the fill is split off to supply the stroke colour.
      const { fill, name: _name, groupTag: _groupTag, ...own } = pickInheritableAttributes(text);
      const stroke = createDisplayByType<SceneElement>(DISPLAY_TYPE.PATH, {
        ...own,
        type: DISPLAY_TYPE.PATH,
        dPath: path,
        isFill: false,
        fill: { ...fill, visible: false },
        stroke: { visible: true, color: fill?.color },
        sourceId: text.isFill ? '' : text.id,
      });
      if (!stroke) continue;
      const { x, y } = text.getLocalBounds();
      // Reverses the shot step by step: with padding 10, scale 4 and bounds starting at x -3,
      // pixel 50 becomes 40, then 10, then 7 in the text's coordinates. The text's transform comes
      // last.
      const place = new Matrix()
        .translate(-padding, -padding)
        .scale(1 / scale.x, 1 / scale.y)
        .translate(x, y)
        .prepend(text.localTransform);
      // The new path may have a transform of its own, which has to act before the placement.
      stroke.setFromMatrix(place.append(stroke.localTransform));
      byGroup.set(text.groupTag, [...(byGroup.get(text.groupTag) ?? []), stroke]);
      this.addToDisplayLayer(stroke);
    }
    const strokes = [...byGroup.values()].flat();
    if (!strokes.length) return;
    // Strokes whose texts shared a group tag form a new group together. This follows the loop,
    // when they are all on the display layer.
    const tags = [...byGroup.values()].map(members => this.createGroupByZOrder(members)).filter(Boolean);
    this.refreshDisplayListZOrder();
    this.executeSelect(strokes, tags);
    // One entry covers all strokes, so they count as a single operation.
    this.recordOperationLog(strokes, { type: OPERATION_TYPE.ADD });
  }

  /** What the union of a text's letters is made from, and the record of the path that it becomes. */
  getTextWeldInfo(
    this: QCanvas,
    op: string = BOOL_OP.UNION,
    text: SceneElement | undefined = this.selected.length === 1 ? this.selected[0] : undefined,
    { mode = 'clipper' }: { mode?: string } = {},
  ):
    | {
        info?: BooleanInput | Record<string, never>;
        pathJSON: ElementRecord;
        skiaData?: { op: string; pathInfos: PathTriple[]; matrix: number[] };
      }
    | undefined {
    // Without an explicit text, exactly one element must be selected; otherwise there is nothing
    // to weld.
    if (text?.type !== DISPLAY_TYPE.TEXT) return undefined;
    // Glyphs without an outline add nothing to a union and are left out.
    const glyphs = (text.children as SceneElement[]).filter(glyph => (glyph as { dPath?: string }).dPath);
    const { fillColor, lineColor } = (text as unknown as { config: ElementRecord }).config;
    // The fresh id comes last and so wins over an inherited one, while sourceId keeps the link to
    // the text.
    const pathJSON = { ...pickInheritableAttributes(text), fillColor, lineColor, sourceId: text.id, id: nanoid() };
    if (mode === 'clipper') return { info: this.getBoolEleInfo(op, glyphs, { mode }), pathJSON };
    const pathInfos = this.getPathInfos({ query: glyphs, relMatArr: null });
    // The text's transform is passed beside the outlines, as a row-major list, and not applied
    // here.
    return { pathJSON, skiaData: { op, pathInfos, matrix: toRowMajor(text.localTransform) } };
  }
}
