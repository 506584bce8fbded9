/*
 * Passes selection, pointer, zoom and message events on to one current snapper, which holds the
 * compared elements and the guides. `toggleModel` can swap that snapper while the plugin runs; the
 * new one takes over the viewport context, the container and the group selection. Whatever a
 * snapper emits on the two message channels is emitted again by the plugin, so listeners need not
 * know which snapper is at work.
 */
import EventEmitter from 'eventemitter3';
import type { CanvasPlugin, GroupMap, PluginMessage, ToolCanvas } from '../contracts';
import { BUILD_IN_PLUGIN_EVENT } from '../enums';
import type { ScenePointerEvent } from '../scene';
import { GUIDE_LINE_MESSAGE, GUIDE_LINE_MODEL, GUIDE_SOURCE, GuidelineKind, GuidelineTrigger } from '../tools/settings';
import {
  NormalGuidelineSnapper,
  TangentLineSnapper,
  VectorEditorSnapper,
  type GuidelineSnapper,
  type SnapItem,
  type SnapperOptions,
} from '../tools/snapping';
import type { SelectionTransformer } from '../tools/transformer';
import type { CanvasViewport } from '../tools/view/canvas-viewport';
import { BUILT_IN_PLUGIN_TYPE } from './plugin-type';

const { MESSAGE_TO_MAIN, MESSAGE_TO_PLUGIN } = BUILD_IN_PLUGIN_EVENT;

/**
 * Stands in as a whole when the constructor gets no options; an object given there is not filled
 * up from it.
 */
const GUIDE_LINE_PLUGIN_DEFAULTS: Partial<SnapperOptions> = {
  unit: 'mm',
  pixelPerUnit: 1,
  fractionDigits: 1,
  enableAdsorb: true,
};

/**
 * What may come with a change of snapper. A list left out starts empty instead of keeping the
 * former one. `config` is not applied to the vector editor, and `guideLineTriggerModel` is read
 * for that one alone.
 */
export interface GuideLineModelOptions {
  config?: Partial<SnapperOptions>;
  selected?: SnapItem[];
  unSelected?: SnapItem[];
  extraElements?: SnapItem[];
  guideLineTriggerModel?: GuidelineTrigger;
}

/** Shows smart guides while something is moved: the selection, a node of a path, or elements with their lead-in lines. */
export class GuideLinePlugin extends EventEmitter implements CanvasPlugin {
  readonly name = 'guideLine';
  readonly type = BUILT_IN_PLUGIN_TYPE;
  /**
   * The frame of the latest selection, kept so that REFRESH_ELEMENTS can run the selection step
   * again.
   */
  transformer: SelectionTransformer | undefined = undefined;
  canvas: ToolCanvas | undefined = undefined;
  /**
   * Replaced by `toggleModel`, so read it afresh instead of holding on to it.
   */
  guideLine: GuidelineSnapper;

  constructor(options: Partial<SnapperOptions> = GUIDE_LINE_PLUGIN_DEFAULTS) {
    super();
    this.guideLine = this.#relay(new NormalGuidelineSnapper({ ...options, plugin: this }));
  }

  init(viewport: CanvasViewport, _transformer: SelectionTransformer, canvas: ToolCanvas): void {
    this.canvas = canvas;
    this.guideLine.setContext(viewport);
    // Done once: later snappers take over this container, so it keeps its place in the viewport.
    viewport.addChild(this.guideLine.container);
  }

  destroy(): void {
    this.guideLine.reset();
    this.guideLine.container.destroy();
  }

  get selected(): SnapItem[] {
    return this.guideLine.selected;
  }
  set selected(items: SnapItem[]) {
    this.guideLine.selected = items;
  }
  setUnSelected(items: SnapItem[]): void {
    this.guideLine.unSelected = items;
  }
  calDeltaToSelected(): void {
    this.guideLine.calDeltaToSelected();
  }
  updateConfig(options: Partial<SnapperOptions>): void {
    this.guideLine.updateOptions(options);
  }
  setGroupSelection(groupTags: string[], groupMap: GroupMap): void {
    this.guideLine.setGroupSelection(groupTags, groupMap);
  }

  // ---- from the selection frame; the vector editor's pointer works on the viewport

  get #editsVectors(): boolean {
    // Asks the current snapper, so the viewport handlers change their behaviour as soon as the
    // snapper is swapped.
    return this.guideLine.name === GuidelineKind.VECTOR_EDITOR;
  }

  onTransformerSelect(transformer: SelectionTransformer): void {
    this.transformer = transformer;
    this.guideLine.onTransformSelected(transformer);
  }
  onTransformerPointerDown(event: ScenePointerEvent): void {
    this.guideLine.onPointerdown(event);
  }
  onTransformerPointerMoved(event: ScenePointerEvent): void {
    this.guideLine.onObjectMoving(event);
  }
  onTransformerPointerUp(): void {
    this.guideLine.onPointerup();
  }
  onViewportScale(viewport: CanvasViewport): void {
    this.guideLine.updateTextScale(viewport.scale.x);
  }
  onViewportPointerDown(event: ScenePointerEvent): void {
    if (this.#editsVectors) this.guideLine.onPointerdown(event);
  }
  onViewportPointerMove(event: ScenePointerEvent): void {
    // Moves with nothing selected are mere hovering and are dropped.
    if (this.#editsVectors && this.guideLine.selected.length) this.guideLine.onObjectMoving(event);
  }
  onViewportPointerUp(): void {
    if (this.#editsVectors) this.guideLine.onPointerup();
  }
  onViewportPointerupoutside(): void {
    // A release off the viewport has to end the drag as well, or the snapper would not hear of it.
    this.onViewportPointerUp();
  }

  // ---- messages

  onMessage({ eventName, data, source }: PluginMessage): void {
    const { guideLine } = this;
    switch (eventName) {
      case GUIDE_LINE_MESSAGE.ADD_EXTRA_COMPARE_TARGET:
        guideLine.addExtraCompareTarget(data);
        break;
      case GUIDE_LINE_MESSAGE.REMOVE_EXTRA_COMPARE_TARGET:
        guideLine.removeExtraCompareTarget(data);
        break;
      case GUIDE_LINE_MESSAGE.TOGGLE_MODEL:
        // The message data serves as the options too: `model` lies beside the lists and the
        // config.
        this.toggleModel(data.model, data);
        break;
      case GUIDE_LINE_MESSAGE.UPDATE_ELEMENTS:
        // Missing data empties both lists. The deltas are worked out after both have been set.
        guideLine.selected = data?.selected ?? [];
        guideLine.unSelected = data?.unSelected ?? [];
        guideLine.calDeltaToSelected();
        break;
      case GUIDE_LINE_MESSAGE.GET_ADSORPTION_OBJECT: {
        // Answers the ruler guides alone. The answer goes out under the same event name but with
        // this plugin's own source, so it is not taken for another question.
        if (source !== GUIDE_SOURCE.RULER_GUIDE) break;
        const { selected, unSelected, extraElements } = guideLine;
        const answer = { selected, unSelected, extraElements };
        this.emit(MESSAGE_TO_PLUGIN, { eventName, data: answer, source: GUIDE_SOURCE.GUIDE_LINE });
        break;
      }
      case GUIDE_LINE_MESSAGE.CLEAR_LINE:
        guideLine.clear();
        break;
      case GUIDE_LINE_MESSAGE.REFRESH_ELEMENTS:
        // Before the first selection there is no frame to read from, and the message has no
        // effect.
        if (this.transformer) guideLine.onTransformSelected(this.transformer);
    }
  }

  /**
   * Puts a fresh snapper in place of the current one, even when the model stays the same.
   */
  toggleModel(model: GUIDE_LINE_MODEL, options: GuideLineModelOptions = {}): void {
    const { selected = [], unSelected = [], extraElements = [], guideLineTriggerModel, config } = options;
    const isVector = model === GUIDE_LINE_MODEL.VECTOR_EDITOR;
    const Snapper = isVector
      ? VectorEditorSnapper
      : model === GUIDE_LINE_MODEL.TANGENT_LINE
        ? TangentLineSnapper
        : NormalGuidelineSnapper;
    const before = this.guideLine;
    // Read before the reset, so the successor gets these values whatever the reset clears.
    const { context, container, selectedGroupTags, groupMap } = before;
    before.reset();
    // Cuts the relay, so a late message from the old snapper no longer leaves through the plugin.
    before.removeAllListeners();
    // Later entries win: a field in `config` overrides the one carried over from the old snapper,
    // and the plugin is set last.
    const snapper = new Snapper({ ...before.options, ...(isVector ? {} : config), plugin: this });
    snapper.setContext(context);
    snapper.container = container;
    snapper.setGroupSelection(selectedGroupTags, groupMap);
    // Copies, so that changes to the snapper's own lists do not reach the arrays of the caller.
    snapper.selected = [...selected];
    snapper.unSelected = [...unSelected];
    snapper.addExtraCompareTarget(extraElements);
    if (isVector) snapper.triggerModel = guideLineTriggerModel ?? GuidelineTrigger.DOWN;
    // The relay is attached last, so nothing the new snapper emits while it is being set up is
    // passed on.
    this.guideLine = this.#relay(snapper);
  }

  #relay<T extends GuidelineSnapper>(snapper: T): T {
    for (const channel of [MESSAGE_TO_MAIN, MESSAGE_TO_PLUGIN])
      snapper.on(channel, message => this.emit(channel, message));
    return snapper;
  }
}
