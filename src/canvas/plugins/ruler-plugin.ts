/*
 * Joins the rulers and the guide manager into one plug-in for a canvas. A drag that starts on a
 * ruler becomes a new guide; what the manager emits is passed on under the plug-in's own name or
 * turned into a call on the ruler. Changes of the view and of the selection come in through the
 * on... methods and move the scales, the guides and the highlight. The mode manager and the snap
 * targets arrive as answers in onMessage, so init has to run, and those messages have to reach the
 * plug-in, before dragging can take them into account.
 */
import EventEmitter from 'eventemitter3';
import type { CanvasPlugin, PluginMessage } from '../contracts';
import { DEFAULT_RULER_CONFIG } from '../defaults';
import { BUILD_IN_PLUGIN_EVENT, MODE_ACTION, MODE_EVENT, RULER_POSITION } from '../enums';
import type { SceneNode, ScenePointerEvent } from '../scene';
import { GUIDE_LINE_MESSAGE, GUIDE_SOURCE } from '../tools/settings';
import {
  RULER_DRAG_START,
  RulerCanvas,
  type RulerAreaCursorState,
  type RulerOptions,
} from '../tools/view/ruler-canvas';
import { GuideOrientation } from '../tools/view/ruler-guide-line';
import type { CanvasViewport } from '../tools/view/canvas-viewport';
import type { SelectionTransformer } from '../tools/transformer/selection-transformer';
import { BUILT_IN_PLUGIN_TYPE } from './plugin-type';
import { RULER_PLUGIN_ACTION, RulerGuideManager, type RulerGuideOptions } from './ruler-guide-manager';

const { MESSAGE_TO_MAIN, MESSAGE_TO_PLUGIN, MESSAGE_TO_MANAGER } = BUILD_IN_PLUGIN_EVENT;

const RULER_MESSAGE = { TOGGLE_VISIBLE: 'RULER_TOGGLE_VISIBLE' } as const;

type PluginOptions = RulerOptions & { rulerGuideConfig?: Partial<RulerGuideOptions> };
export type RulerPluginOptions = Partial<PluginOptions>;
/**
 * The unit and its digits go to the guide manager only and are not kept in `options`.
 */
type ConfigChange = RulerPluginOptions & { unit?: string; fractionDigits?: number };

/** Rulers along the edges of a canvas, and the guides that are pulled out of them. */
export class RulerPlugin extends EventEmitter implements CanvasPlugin {
  readonly name = 'ruler';
  readonly type = BUILT_IN_PLUGIN_TYPE;
  options: PluginOptions;
  readonly ruler: RulerCanvas;
  readonly guideManager: RulerGuideManager;
  viewport: CanvasViewport | undefined = undefined;
  transformer: SelectionTransformer | undefined = undefined;

  constructor(size: { width: number; height: number }, options: RulerPluginOptions = {}) {
    super();
    this.options = { ...DEFAULT_RULER_CONFIG, ...options };
    const { pixelPerUnit, cursorConfig, rulerGuideConfig } = this.options;
    this.ruler = new RulerCanvas(size, this.options);
    // The rulers' pixelPerUnit and cursorConfig are given last, so they win over the same keys in
    // rulerGuideConfig.
    this.guideManager = new RulerGuideManager({ ...rulerGuideConfig, pixelPerUnit, cursorConfig });
    // As children of the ruler the guides share its visibility.
    this.ruler.addChild(this.guideManager.rulerGuideContainer);
    this.ruler.on(RULER_DRAG_START, (event: ScenePointerEvent, { position }: { position: RULER_POSITION }) => {
      // A guide runs parallel to the ruler it is pulled from: top and bottom give horizontal ones,
      // the sides vertical ones.
      const isHorizontal = position === RULER_POSITION.TOP || position === RULER_POSITION.BOTTOM;
      const orientation = isHorizontal ? GuideOrientation.HORIZONTAL : GuideOrientation.VERTICAL;
      this.guideManager.addRulerGuide({ event, orientation });
    });
    this.#listen();
    this.#updateInteractivity();
  }

  #listen(): void {
    const { guideManager } = this;
    for (const channel of [MESSAGE_TO_MANAGER, MESSAGE_TO_MAIN, MESSAGE_TO_PLUGIN])
      guideManager.on(channel, message => this.emit(channel, message));
    guideManager.on(RULER_PLUGIN_ACTION.MESSAGE_TO_RULER_PLUGIN, ({ eventName, data }: PluginMessage) => {
      if (eventName === RULER_PLUGIN_ACTION.CHANGE_RULER_AREA_CURSOR) this.changeRulerAreaCursor(data);
      else if (eventName === RULER_PLUGIN_ACTION.RULER_PLUGIN_DATA_CHANGE)
        this.emit(eventName, this.exportPluginData());
    });
    guideManager.on(RULER_PLUGIN_ACTION.BUILD_IN_RULER_MESSAGE_TO_OUT, ({ eventName, data }: PluginMessage) =>
      this.emit(eventName, data),
    );
  }

  #updateInteractivity(): void {
    // A missing option counts as enabled. The flag sits on the parent of the guides' container, so
    // it concerns existing guides as well as new ones.
    this.ruler.interactiveChildren = this.options.rulerGuideEnabled ?? true;
  }

  getDisplayObject(): SceneNode {
    return this.ruler;
  }

  init(viewport: CanvasViewport, transformer: SelectionTransformer): void {
    this.viewport = viewport;
    this.transformer = transformer;
    // First of all, because the guides and the snapper work with the viewport.
    this.guideManager.setViewport(viewport);
    // The answer comes back to onMessage as a message of the same name that carries a `result`.
    this.emit(MESSAGE_TO_MAIN, { eventName: MODE_ACTION.GET_MODE_MANAGER, source: this.name });
    this.#follow(viewport);
  }

  destroy(options?: unknown): void {
    this.guideManager.destroy();
    this.ruler.destroy(options);
  }

  updateConfig({ unit, fractionDigits, ...options }: ConfigChange): void {
    this.options = { ...this.options, ...options };
    this.ruler.updateOptions(this.options);
    const given = Object.entries({ unit, fractionDigits, pixelPerUnit: options.pixelPerUnit });
    // Undefined values are dropped, because the manager's Object.assign would write them over the
    // unit or digits already set. A change of only the pixels per unit thus leaves the unit alone.
    const shared = Object.fromEntries(given.filter(([, value]) => value !== undefined));
    this.guideManager.updateOptions({ ...this.options.rulerGuideConfig, ...shared });
    this.#updateInteractivity();
  }

  // ---- the canvas has changed

  #follow({ scaled, x, y }: CanvasViewport): void {
    this.ruler.zoom(scaled, x, y);
    this.guideManager.updateAllGuidePos();
  }

  #highlight(transformer = this.transformer): void {
    if (transformer?.selected.length) this.ruler.highlight(transformer.worldGroupBounds);
    else this.ruler.unHighlight();
  }

  resize(width: number, height: number): void {
    this.ruler.resize(width, height);
    this.guideManager.redrawAllAxes();
  }
  onViewportMove(viewport: CanvasViewport): void {
    this.#follow(viewport);
  }
  onViewportScale(viewport: CanvasViewport): void {
    this.#follow(viewport);
  }
  onViewportPointerDown(): void {
    this.guideManager.onViewportPointerDown();
  }
  onTransformerSelect(transformer: SelectionTransformer): void {
    this.#highlight(transformer);
    // Only a selection with elements takes the active status from a guide. Activating a guide
    // itself sends EXEC_SELECT without elements, and reacting to an empty selection could undo
    // that status at once.
    if (transformer.selected.length) this.guideManager.clearGuideActive();
  }
  onTransformerChange(transformer: SelectionTransformer): void {
    this.#highlight(transformer);
  }

  onMessage({ eventName, data, result, source }: PluginMessage): void {
    if (eventName === GUIDE_LINE_MESSAGE.TOGGLE_MODEL) {
      // The guide-line plug-in hears this message, too, and starts an empty list.
      setTimeout(() => this.guideManager.addGuideToGuideLinePlugin());
      this.emit(MESSAGE_TO_MAIN, { eventName: MODE_ACTION.GET_MODE_MANAGER, source: this.name });
    } else if (eventName === GUIDE_LINE_MESSAGE.GET_ADSORPTION_OBJECT) {
      // The manager's own question has the same name but another source and no data; passing it on
      // would fail when setAdsorptionObject takes the data apart.
      if (source === GUIDE_SOURCE.GUIDE_LINE) this.guideManager.setAdsorptionObject(data);
    } else if (eventName === MODE_ACTION.GET_MODE_MANAGER) {
      // Without a result it is only the question, not the answer.
      if (result) this.guideManager.setCanvasMode(result);
    } else if (eventName === MODE_EVENT.SELECT_ATTR_CHANGED) {
      // A smart guide has pulled the selection.
      this.transformer?.getGroupBounds(true);
      this.#highlight();
    } else if (eventName === RULER_MESSAGE.TOGGLE_VISIBLE) this.toggleVisible(data.visible);
  }

  // ---- for the page

  exportPluginData() {
    return { rulerGuide: this.guideManager.exportData() };
  }
  importPluginData({ rulerGuide }: { rulerGuide?: unknown } = {}): void {
    // Without stored guides the value is undefined, which importData ignores: the present guides
    // stay. An empty list removes them.
    this.guideManager.importData(rulerGuide);
  }
  moveGuideByKeyboard(direction: string, delta: number): void {
    this.guideManager.moveAxisByKeyboard(direction, delta);
  }
  /** None takes the keys any more. */
  releaseGuide(): void {
    this.guideManager.clearGuideActive();
  }
  /**
   * Any value other than 'all' and 'active' does nothing.
   */
  removeRulerGuide(which: string): void {
    if (which === 'all') this.guideManager.removeAllRulerGuide();
    else if (which === 'active') this.guideManager.removeActiveRulerGuide();
  }
  changeRulerAreaCursor(state: RulerAreaCursorState): void {
    this.ruler.changeRulerAreaCursor(state);
  }
  toggleVisible(visible: boolean): void {
    this.ruler.visible = visible;
    // When shown again, the rulers are brought to the present view and selection; this needs the
    // viewport from init.
    if (!visible || !this.viewport) return;
    this.#follow(this.viewport);
    this.#highlight();
  }
}
