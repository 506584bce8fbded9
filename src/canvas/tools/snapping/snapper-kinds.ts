/*
 * Chooses, for several kinds of dragging, which points are compared, which items move and along
 * which axes they may be pulled. The selection-based snappers take their lists from the
 * transformer; one of them first asks for lead-in lines and adds these to the side of their
 * owners. The path-node and ruler-guide snappers place their items at the pointer themselves,
 * since movesAfterItems is false there.
 */
import type { PointLike } from '@/geometry/point';
import type { Rectangle } from '@/geometry/rectangle';
import type { SceneElement } from '../../contracts';
import { BUILD_IN_PLUGIN_EVENT } from '../../enums';
import type { ScenePointerEvent } from '../../scene';
import { GuidelineKind, GuidelineTrigger } from '../settings';
import type { SelectionTransformer } from '../transformer/selection-transformer';
import { GuidelineSnapper } from './guideline-snapper';
import { calcDisplayBounds } from './snap-targets';

const middle = (min: number, max: number) => (min + max) / 2;
const edgesAndMiddle = (min: number, max: number) => [min, middle(min, max), max];

/** Follows the selection frame. */
abstract class SelectionSnapper extends GuidelineSnapper {
  protected handleBounds(min: number, max: number): number[] {
    return edgesAndMiddle(min, max);
  }
  protected handleExtraDisplayBounds(min: number, max: number): number[] {
    return edgesAndMiddle(min, max);
  }

  /** A press that trembles, and a frame that is scaled or turned, move nothing that could be pulled. */
  protected override isFollowing(): boolean {
    // A missing transformer doesn't stop the snapper; an explicit false does.
    return super.isFollowing() && this.plugin?.transformer?.isTranslateChange !== false;
  }
}

export class NormalGuidelineSnapper extends SelectionSnapper {
  readonly name = GuidelineKind.NORMAL;

  override onTransformSelected({ selected, unSelected }: SelectionTransformer): void {
    // The transformer's own array is kept, which lets the base class reuse its frame instead of
    // measuring.
    this.selected = selected;
    this.unSelected = unSelected.filter(({ visible }) => visible);
  }
}

/** Pulls the node that is edited by its centre. */
export class VectorEditorSnapper extends GuidelineSnapper {
  readonly name = GuidelineKind.VECTOR_EDITOR;
  override accuracy = 0.0001;
  protected override readonly movesAfterItems = false;

  protected handleBounds(min: number, max: number): number[] {
    // One centre three times over: the first and the third entry also bound the guide's extent,
    // which shrinks to a point.
    return [middle(min, max), middle(min, max), middle(min, max)];
  }
  protected handleExtraDisplayBounds(min: number, max: number): number[] {
    return edgesAndMiddle(min, max);
  }
}

interface TangentLines {
  id: string;
  tangentLineData: { id: string }[];
}

/** Counts the lead-in lines that a device extension has drawn at the elements in with them. */
export class TangentLineSnapper extends SelectionSnapper {
  readonly name = GuidelineKind.TANGENT_LINE;
  override accuracy = 0.0001;
  #latest = 0;

  override onTransformSelected(transformer: SelectionTransformer): void {
    const { selected, unSelected } = transformer;
    // Numbers each request, so that a late answer to an earlier selection is recognised and
    // dropped.
    const turn = ++this.#latest;
    // The resolver travels in the message; the new lists are set once it is called, and an answer
    // without entries leaves the plain selection.
    const answered = new Promise<TangentLines[]>(cb =>
      this.emit(BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_PLUGIN, { eventName: 'GET_TANGENT_LINE_DATA', data: { cb } }),
    );
    void answered.then(entries => {
      // The selection may have changed while the extension was answering.
      if (turn === this.#latest) this.#takeWithLines(selected, unSelected, entries ?? []);
    });
  }

  #takeWithLines(selected: SceneElement[], unSelected: SceneElement[], entries: TangentLines[]): void {
    const ids = entries.flatMap(({ id, tangentLineData }) => [id, ...tangentLineData.map(line => line.id)]);
    const found = new Map<string, SceneElement>();
    for (const element of ids.length ? this.#findElements(ids) : [])
      if (!found.has(element.id)) found.set(element.id, element);
    const isSelected = new Set(selected.map(({ id }) => id));
    const moving = new Set(selected);
    const others = new Set(unSelected);
    for (const { id, tangentLineData } of entries) {
      // Lines of an element that wasn't found or can't be transformed are left out.
      if (!found.get(id)?.enableTransform) continue;
      for (const { id: lineId } of tangentLineData) {
        const line = found.get(lineId);
        if (line) (isSelected.has(id) ? moving : others).add(line);
      }
    }
    this.selected = [...moving];
    // A line may be listed as still while its owner moves; it is taken out here, or the selection
    // would snap to a part of itself.
    this.unSelected = [...others].filter(element => !moving.has(element));
    // The answer can arrive after the press, and added lines can shift the box's corner, so the
    // offset to the pointer is taken again.
    this.calDeltaToSelected();
  }

  #findElements(ids: string[]): SceneElement[] {
    return this.plugin?.canvas?.findNodes(ids) ?? [];
  }
}

/** Moves a ruler guide: along one axis, and always to where the pointer holds it. */
export class AxisAdsorptionSnapper extends SelectionSnapper {
  readonly name = GuidelineKind.RULER_GUIDE;
  protected override readonly movesAfterItems = false;
  override triggerModel: GuidelineTrigger | undefined = GuidelineTrigger.DOWN;
  enableAxisAdsorption = { X: true, Y: true };
  transformer: SelectionTransformer | undefined;

  constructor(options?: ConstructorParameters<typeof GuidelineSnapper>[0]) {
    super(options);
    this.container.name = 'RULER_GUIDELINE';
  }

  setEnableAxisAdsorption(axes: { X: boolean; Y: boolean }): void {
    this.enableAxisAdsorption = axes;
  }

  override get worldGroupBounds(): Rectangle | null {
    // Just the first item counts, and it is measured at each reading.
    const [item] = this.selected;
    if (!item) return null;
    return this.toLocal(calcDisplayBounds([item]));
  }

  /**
   * A single point per axis; the guide's extent then begins and ends at it.
   */
  protected override referencePointsOf({ center }: Rectangle) {
    return { sHorizontal: [center.x], sVertical: [center.y] };
  }

  override onTransformSelected(transformer: SelectionTransformer): void {
    this.transformer = transformer;
    this.selected = transformer.selected;
    this.unSelected = transformer.unSelected.filter(({ visible }) => visible);
  }

  protected override offsetToPointer(event: ScenePointerEvent): PointLike | null {
    const offset = super.offsetToPointer(event);
    return offset && this.#alongAxes(offset.x, offset.y);
  }

  override moveSelectedGraphical(dx: number, dy: number): void {
    const reach = this.adsorptionDistance;
    const { x, y } = this.#alongAxes(Math.abs(dx) < reach ? dx : 0, Math.abs(dy) < reach ? dy : 0);
    // The pull needs no mark: with movesAfterItems false, each followed move starts by returning
    // to the pointer.
    this.moveItems(x, y);
  }

  #alongAxes(x: number, y: number): PointLike {
    // With Y off, a shift of 3 and 5 becomes 3 and 0; both the correction and the pull pass
    // through here.
    const { X, Y } = this.enableAxisAdsorption;
    return { x: X ? x : 0, y: Y ? y : 0 };
  }
}
