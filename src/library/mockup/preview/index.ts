/*
 * Opens, feeds and closes a mock-up session on a canvas that is handed in. `startMockup` puts a
 * plugin and the design on the canvas, `loadMockupScene` gives that plugin the pictures of a
 * product, and `endMockup` takes both away and reports the final scale. The plugin field doubles
 * as the flag for an open session. Calls that come too early are dropped silently, so register
 * first, then start, and only then load scenes or add listeners.
 */
import { MOCKUP_PREVIEW_CONFIG } from '@/canvas/defaults';
import { BUILD_IN_PLUGIN_EVENT, EDIT_MODE } from '@/canvas/enums';
import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { PointLike } from '@/geometry/point';
import { fitSizeWithLimits } from '@/geometry/sizes';
import { DesignElement } from './design-element';
import { MOCKUP_EVENT, MockupPlugin, type PreviewOptions, type ScaleInfos, type SceneOptions } from './mockup-plugin';
import type { MockupScene } from './scene-images';

export { type PreviewOptions, type ScaleInfos } from './mockup-plugin';
export type { MockupScene } from './scene-images';

export interface MockupStart {
  /** The design. */
  img?: HTMLCanvasElement | null;
  /** Its pixels for each millimetre. */
  scaleNum?: number;
  previewOpts?: PreviewOptions;
}

export interface SceneRequest extends Pick<SceneOptions, 'imageProcessing'> {
  /** A text is the address of the product's picture. */
  scene: MockupScene | string;
  /** Puts the design into the middle of the product. */
  autoAdjustDesign?: boolean;
  /**
   * True unless given: the viewport takes the size of the scene and is centred on it.
   */
  autoResizeViewport?: boolean;
}

export interface ExportSize {
  width?: number;
  height?: number;
  fitMode?: string;
  /**
   * Replaces the canvas's own bitmap limit in `exportMockupPreview`, because the request is spread
   * after it. Leave it out to keep that limit.
   */
  maxWidth?: number;
  maxHeight?: number;
}

/**
 * Copied before a session changes the viewport, since every scene may resize it and its former
 * size would be lost.
 */
interface ViewportState {
  worldWidth: number;
  worldHeight: number;
  offsetY: number;
  offsetBottom: number;
}

/** Shows a design on products, on a canvas of its own. Without an open mock-up, nothing happens and nothing is answered. */
export class MockupService {
  #canvas: QCanvas | undefined;
  #mockupSimulationPlugin: MockupPlugin | undefined;
  #backup: ViewportState | undefined;

  register(canvas: QCanvas): void {
    this.#canvas = canvas;
  }

  unregister(): void {
    // Has to come first: `endMockup` does nothing once the canvas is forgotten.
    this.endMockup();
    this.#canvas = undefined;
  }

  get isOpen(): boolean {
    return this.#mockupSimulationPlugin !== undefined;
  }

  startMockup({ img, scaleNum = 1, previewOpts }: MockupStart): void {
    const canvas = this.#canvas;
    // A second start is ignored while a session is open. Otherwise the backup would be overwritten
    // with the mock-up's own viewport.
    if (!canvas || this.#mockupSimulationPlugin || !img) return;
    const { worldWidth, worldHeight, offsetY, offsetBottom } = canvas.viewport;
    this.#backup = { worldWidth, worldHeight, offsetY, offsetBottom };
    canvas.toWheelMode();
    canvas.updateViewportConfig({
      gridVisible: false,
      backdropVisible: false,
      offsetY: MOCKUP_PREVIEW_CONFIG.offsetY,
      offsetBottom: MOCKUP_PREVIEW_CONFIG.offsetBottom,
    });
    const plugin = new MockupPlugin();
    canvas.registerPlugin(plugin);
    if (previewOpts) plugin.updatePreview(previewOpts);
    // Turns pixels for each millimetre into millimetres for each pixel: a `scaleNum` of 4 gives
    // 0.25, so 400 pixels become 100 millimetres.
    const design = new DesignElement(img, 1 / scaleNum);
    canvas.addToDisplayLayer(design, { autoSelected: false, needEmit: false });
    plugin.setDesignSprite(design);
    canvas.setEnableTransformer(true);
    canvas.updateSelectorConfig({ active: true });
    canvas.updateEditMode(EDIT_MODE.SELECT);
    this.#mockupSimulationPlugin = plugin;
    this.#initHistory();
  }

  /** The design as it is now can't be undone. */
  #initHistory(): void {
    this.#canvas?.operationStack.clear();
    this.#canvas?.updateInitLog();
  }

  endMockup(): { touchTransformer: boolean; designScale: PointLike; scaleInfos: ScaleInfos } | undefined {
    const [canvas, plugin, before] = [this.#canvas, this.#mockupSimulationPlugin, this.#backup];
    if (!canvas || !plugin) return undefined;
    // The scales are read while the plugin still holds the design; without one it would answer 1
    // by 1.
    const { touchTransformer } = plugin;
    const designScale = plugin.getDesignUserScale();
    const scaleInfos = plugin.getDesignUserScaleInfos();
    // Cleared before the canvas is tidied up, so `isOpen` is already false during the steps below
    // and a second call returns undefined.
    this.#mockupSimulationPlugin = this.#backup = undefined;
    canvas.clearSelected();
    canvas.unRegisterPlugin(plugin);
    canvas.removeElements('all', false, false);
    if (before) {
      const { worldWidth: viewportWidth, worldHeight: viewportHeight, offsetY, offsetBottom } = before;
      canvas.updateViewportConfig({ offsetY, offsetBottom });
      canvas.resizeViewport({ viewportWidth, viewportHeight });
    }
    canvas.updateEditMode();
    canvas.setEnableTransformer(true);
    canvas.operationStack.clear();
    return { touchTransformer, designScale, scaleInfos };
  }

  /** Done when the scene is shown. */
  async loadMockupScene(request: SceneRequest): Promise<void> {
    const { scene, autoAdjustDesign, autoResizeViewport = true, imageProcessing } = request;
    const resizeViewport = ({ width, height }: { width: number; height: number }) => {
      this.#canvas?.resizeViewport({ viewportWidth: width, viewportHeight: height });
      this.#canvas?.setViewportCenter();
    };
    // Kept in a constant, because the session may have ended, or another begun, by the time
    // `initHistory` runs.
    const plugin = this.#mockupSimulationPlugin;
    await plugin?.changeScene(
      typeof scene === 'string' ? { modelImg: scene } : scene,
      {
        ...(autoResizeViewport && { resizeViewport }),
        // Called after the outline has been traced, which `changeScene` doesn't wait for. If the
        // user has moved the design by then, clearing the history would take away their undo
        // steps.
        initHistory: () => {
          if (!plugin.touchTransformer) this.#initHistory();
        },
        imageProcessing,
      },
      autoAdjustDesign ?? true,
    );
  }

  exportMockupPreview({ size }: { size?: ExportSize } = {}): { canvas: HTMLCanvasElement } | undefined {
    const [canvas, scene] = [this.#canvas, this.#mockupSimulationPlugin?.scene];
    const preview = this.#mockupSimulationPlugin?.exportPreview();
    if (!canvas || !scene || !preview) return undefined;
    const most = canvas.contextInfo?.bitmapMaxSize;
    // Output pixels for each unit of the scene: a scene 500 wide whose fitted width is 1000 gets a
    // resolution of 2. Only the width is compared, which is enough because scenes are square.
    const resolution = size
      ? fitSizeWithLimits(scene.size, { maxWidth: most, maxHeight: most, ...size }).width / scene.size.width
      : 1;
    try {
      return { canvas: canvas.app.extract(preview, { region: { x: 0, y: 0, ...scene.size }, resolution }) };
    } finally {
      // The exported node belongs to this method, so it is freed even when extracting throws.
      preview.destroy();
    }
  }

  updateMockupPreview(options: PreviewOptions): void {
    this.#mockupSimulationPlugin?.updatePreview(options);
  }

  toggleRulerVisible({ visible }: { visible?: unknown } = {}): void {
    if (typeof visible === 'boolean')
      this.#canvas?.emit(BUILD_IN_PLUGIN_EVENT.MESSAGE_TO_PLUGIN, {
        eventName: 'RULER_TOGGLE_VISIBLE',
        data: { visible },
      });
  }

  /**
   * Listeners hang on the plugin of the present session. They have to be added again after the
   * next `startMockup`.
   */
  listenUserScaleChange(callback: (scale: PointLike) => void): void {
    this.#mockupSimulationPlugin?.on(MOCKUP_EVENT.DESIGN_USER_SCALE_CHANGE, callback);
  }

  listenUserScaleUnsavedChange(callback: (isUnsaved: boolean) => void): void {
    this.#mockupSimulationPlugin?.on(MOCKUP_EVENT.DESIGN_USER_SCALE_UNSAVED_CHANGE, callback);
  }

  /**
   * Makes the present scale the one that later changes are measured against.
   */
  saveUserScale(): ScaleInfos | undefined {
    return this.#mockupSimulationPlugin?.saveDesignUserScale();
  }
}
