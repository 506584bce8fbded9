/*
 * Shows the design on a product by means of a shaded preview, while the design element itself
 * remains what the user drags. `changeScene` loads the pictures, swaps the open scene and starts
 * tracing the product's outline in the background. Each 'transformed' event of the design leads to
 * `#followDesign`, which reports changes of scale and renews the shader's values. A request
 * counter is compared after waiting, so late results of an older scene are dropped. The container
 * and the design must be in place before a scene can be shown.
 */
import EventEmitter from 'eventemitter3';
import type { CanvasPlugin } from '@/canvas/contracts';
import { MOCKUP_PREVIEW_CONFIG } from '@/canvas/defaults';
import { traceVisibleOutline } from '@/canvas/model/bitmap/picture-tasks';
import { getMatrixWithin } from '@/canvas/model/element-transform';
import { getDisplaysInRect } from '@/canvas/model/hit-test';
import { PathElement } from '@/canvas/model/path-element';
import { cssColorToNumber } from '@/canvas/model/svg-import/colour-util';
import { BUILT_IN_PLUGIN_TYPE } from '@/canvas/plugins/plugin-type';
import { Picture, SceneNode, type ShadedNode, SpriteNode } from '@/canvas/scene';
import { isMockupDebugging } from '@/canvas/tools/shared/mockup-debug';
import type { SelectionTransformer } from '@/canvas/tools/transformer/selection-transformer';
import type { CanvasViewport } from '@/canvas/tools/view/canvas-viewport';
import { Bounds } from '@/geometry/bounds';
import { Matrix } from '@/geometry/matrix';
import type { PointLike } from '@/geometry/point';
import { Rectangle, type RectangleLike } from '@/geometry/rectangle';
import { type DesignElement, isSameScale } from './design-element';
import { type ImageProcessing, loadSceneImages, type MockupScene, processSceneImages } from './scene-images';
import { createPreviewNode, type ScenePictures, shadingValues } from './shading';
import { toSquarePictures } from './square-pictures';

export const MOCKUP_EVENT = {
  DESIGN_USER_SCALE_CHANGE: 'DESIGN_USER_SCALE_CHANGE',
  DESIGN_USER_SCALE_UNSAVED_CHANGE: 'DESIGN_USER_SCALE_UNSAVED_CHANGE',
} as const;

export interface PreviewOptions {
  /** Percent. */
  displacementStrength?: number;
  isMultiplyBlendMode?: boolean;
  /**
   * Either 0xRRGGBB or a CSS colour.
   */
  modelTint?: string | number;
  modelTintAlpha?: number;
}

export interface ScaleInfos {
  prevScale: PointLike;
  nextScale: PointLike;
  /**
   * `nextScale` divided by `prevScale`, for each axis: from 2 to 3 it is 1.5.
   */
  diffScale: PointLike;
}

export interface SceneOptions {
  resizeViewport?(size: { width: number; height: number }): void;
  /** The design has got its first place in the scene. */
  initHistory?(): void;
  imageProcessing?: ImageProcessing;
}

/** What of a scene is on the canvas. */
interface OpenScene {
  /**
   * In the viewport's units, with both sides equal, as the pictures have been made square.
   */
  size: { width: number; height: number };
  /**
   * Owned by the scene and destroyed by `#closeScene`. Nodes from `exportPreview` only borrow
   * them, so they must be used before the scene is closed.
   */
  pictures: ScenePictures;
  cover: Picture | null;
  preview: ShadedNode;
  /** Follows the product's edge; there once it has been traced. */
  modelOutlinePath?: PathElement;
}

/** Shows a design on the photo of a product, while the design is moved and scaled like any other element. */
export class MockupPlugin extends EventEmitter implements CanvasPlugin {
  readonly name = 'MockupPlugin';
  readonly type = BUILT_IN_PLUGIN_TYPE;
  displacementStrength = MOCKUP_PREVIEW_CONFIG.displacementStrength;
  isMultiplyBlendMode = MOCKUP_PREVIEW_CONFIG.isMultiplyBlendMode;
  modelTint = 0xffffff;
  modelTintAlpha = 1;
  /**
   * The grey level of the relief that moves nothing; each scene that opens overwrites it.
   */
  mastValue = 0.5;
  /** The user has moved or scaled the design. */
  touchTransformer = false;
  designUserScale: PointLike = { x: 1, y: 1 };
  /**
   * The scale at the start or at the last save. The unsaved flag tells whether the design differs
   * from it.
   */
  savedDesignUserScale: PointLike = { x: 1, y: 1 };
  isDesignUserScaleUnsaved = false;
  designSprite: DesignElement | undefined;
  scene: OpenScene | undefined;
  #viewport!: CanvasViewport;
  #transformer!: SelectionTransformer;
  #sceneContainer: SceneNode | undefined;
  /** Only the scene that was asked for last is shown. */
  #request = 0;

  // ---- on the canvas

  init(viewport: CanvasViewport, transformer: SelectionTransformer): void {
    this.#viewport = viewport;
    this.#transformer = transformer;
    if (isMockupDebugging()) Object.assign(globalThis, { $mockupPlug: this });
  }

  /**
   * Has to run before `changeScene`, which throws without this container. Neither the container
   * nor its children take pointer events, so the preview can't catch a drag that is meant for the
   * design.
   */
  initViewportDisplay() {
    const display = new SceneNode();
    display.name = 'mockup-scene-container';
    display.interactive = display.interactiveChildren = false;
    this.#sceneContainer = display;
    return { display, targetContainer: 'bgLayer' };
  }

  /** While the design is moved, its frame would hide what it looks like. */
  onTransformerChange(): void {
    // Also keeps `#traceModel` from centring the design again after the user has placed it.
    this.touchTransformer = true;
    if (this.#transformer.isPointDown) this.#transformer.renderable = false;
  }
  onTransformerCommit(): void {
    this.#transformer.renderable = true;
  }
  onTransformerPointerUp(): void {
    this.#transformer.renderable = true;
  }

  destroy(): void {
    // Makes a load or trace that is still under way outdated, so it can't put a scene into a
    // destroyed plugin.
    this.#request++;
    this.#closeScene();
    this.#sceneContainer?.destroy();
    this.#sceneContainer = undefined;
    this.designSprite?.off('transformed', this.#followDesign);
    this.designSprite = undefined;
    // A drag may have hidden the frame, and the transformer outlives this plugin.
    this.#transformer.renderable = true;
    this.removeAllListeners();
  }

  // ---- the design

  setDesignSprite(design: DesignElement): void {
    this.designSprite = design;
    // The first scale counts as saved, so a fresh design isn't reported as unsaved.
    this.designUserScale = this.savedDesignUserScale = design.userScale;
    design.on('transformed', this.#followDesign);
  }

  /**
   * An arrow function in a field: `this` stays bound, and `off` gets the same reference that `on`
   * was given.
   */
  #followDesign = () => {
    const scale = this.getDesignUserScale();
    const isChanged = !isSameScale(scale, this.designUserScale);
    this.designUserScale = scale;
    // A mere move leaves the scale as it is and tells the listeners nothing, but the preview below
    // must follow it all the same.
    if (isChanged) {
      this.emit(MOCKUP_EVENT.DESIGN_USER_SCALE_CHANGE, scale);
      this.setIsDesignUserScaleUnsaved(!isSameScale(scale, this.savedDesignUserScale));
    }
    this.#updateUniforms();
  };

  getDesignUserScale(): PointLike {
    return this.designSprite?.userScale ?? { x: 1, y: 1 };
  }

  getDesignUserScaleInfos(): ScaleInfos {
    const prevScale = { ...this.savedDesignUserScale };
    const nextScale = this.getDesignUserScale();
    return { prevScale, nextScale, diffScale: { x: nextScale.x / prevScale.x, y: nextScale.y / prevScale.y } };
  }

  saveDesignUserScale(): ScaleInfos {
    // Taken before the saved scale is replaced. The other way round, `prevScale` would equal
    // `nextScale` and the difference would be lost.
    const scaleInfos = this.getDesignUserScaleInfos();
    this.savedDesignUserScale = scaleInfos.nextScale;
    this.setIsDesignUserScaleUnsaved(false);
    return scaleInfos;
  }

  setIsDesignUserScaleUnsaved(isUnsaved: boolean): void {
    // Listeners hear only of a change of the flag, not of every step of a drag.
    if (isUnsaved === this.isDesignUserScaleUnsaved) return;
    this.isDesignUserScaleUnsaved = isUnsaved;
    this.emit(MOCKUP_EVENT.DESIGN_USER_SCALE_UNSAVED_CHANGE, isUnsaved);
  }

  /** Puts the design into the middle of the product. It only gets smaller, and only when asked to. */
  fitAndCenterDesign({
    fitRatio = MOCKUP_PREVIEW_CONFIG.autoFitDesignRatio,
    autoFit = MOCKUP_PREVIEW_CONFIG.autoFitDesign,
  } = {}): void {
    const { designSprite: design, scene } = this;
    if (!design || design.destroyed || !scene) return;
    // Until the outline has been traced, the whole square of the scene stands in for the product.
    const target = scene.modelOutlinePath
      ? this.#boundsInViewport(scene.modelOutlinePath)
      : new Rectangle(0, 0, scene.size.width, scene.size.height);
    const box = this.#boundsInViewport(design);
    const room = { width: target.width * fitRatio, height: target.height * fitRatio };
    const isTooLarge = box.width > room.width || box.height > room.height;
    // The tighter side decides. With a target of 400 by 600 and a `fitRatio` of 0.5 the room is
    // 200 by 300; a design of 400 by 300 then gets min(0.5, 1) = 0.5. One that fits keeps its
    // size.
    const scale = autoFit && isTooLarge ? Math.min(room.width / box.width, room.height / box.height) : 1;
    const middle = (area: RectangleLike) => ({ x: area.x + area.width / 2, y: area.y + area.height / 2 });
    const [from, to] = [middle(box), middle(target)];
    // Scaling works from the origin and shifts the middle too, so the translation makes up for it:
    // a middle at 100, scaled by 0.5 and meant for 200, moves by 200 - 50 = 150.
    const move = new Matrix().scale(scale, scale).translate(to.x - from.x * scale, to.y - from.y * scale);
    // `move` is applied after the design's own transform, so rotation is kept. It is measured in
    // the viewport, so the design's parent has to share those coordinates.
    design.setFromMatrix(move.append(design.localTransform));
    this.#transformer.selected = [design];
  }

  #boundsInViewport(node: SceneNode): Rectangle {
    const bounds = new Bounds();
    const { x, y, width, height } = node.getLocalBounds();
    // The local box is carried into the viewport, so a rotated element yields the upright box
    // around it.
    bounds.addFrame(x, y, x + width, y + height, getMatrixWithin(node, this.#viewport));
    return bounds.getRectangle();
  }

  /** Wholly beside the product, where no preview shows it. Until the product has been traced, it isn't. */
  isDesignOutsideModel(): boolean {
    const { designSprite: design, scene } = this;
    if (!design || !scene?.modelOutlinePath) return false;
    const { modelOutlinePath: outline } = scene;
    const { left, top, right, bottom } = this.#boundsInViewport(design);
    const [start, end] = [
      { x: left, y: top },
      { x: right, y: bottom },
    ];
    // A rectangle amidst a shape touches nothing of its edge.
    if (outline.containsPoint(outline.toLocal(start, this.#viewport))) return false;
    return !getDisplaysInRect(start, end, [outline], this.#viewport).length;
  }

  // ---- the preview

  updatePreview({ displacementStrength, isMultiplyBlendMode, modelTint, modelTintAlpha }: PreviewOptions): void {
    // Undefined and NaN keep the present strength, while 0 is accepted and flattens the relief.
    if (Number.isFinite(displacementStrength)) this.displacementStrength = displacementStrength!;
    if (isMultiplyBlendMode !== undefined) this.isMultiplyBlendMode = Boolean(isMultiplyBlendMode);
    // Keeps the 24 bits of the colour: 0x1ff0000 becomes 0xff0000.
    if (typeof modelTint === 'number') this.modelTint = modelTint & 0xffffff;
    else if (modelTint !== undefined) this.modelTint = cssColorToNumber(modelTint);
    if (modelTintAlpha !== undefined) this.modelTintAlpha = Number(modelTintAlpha);
    this.#updateUniforms();
  }

  #updateUniforms(): void {
    const { designSprite: design, scene } = this;
    // Without a parent the design has no place in the viewport to work out values from.
    if (!design?.parent || !scene) return;
    scene.preview.setValues(shadingValues(design, this.#viewport, this));
    // Over the product the preview shows the design, and drawing the element as well would show it
    // twice. Wholly beside the product the element draws itself, or the user would lose sight of
    // it.
    design.renderable = this.isDesignOutsideModel();
  }

  /** Replaces the product; the design stays as the user has it. */
  async changeScene(given: MockupScene, options: SceneOptions = {}, autoAdjust = true): Promise<void> {
    if (!this.#sceneContainer) throw new Error('sceneContainer is not defined');
    if (!given.modelImg) throw new Error('A mock-up needs the picture of a product');
    // A later call or `destroy` raises the counter. If scene 1 arrives after scene 2 was asked
    // for, 1 no longer equals 2 and it is dropped; its promise still resolves.
    const request = ++this.#request;
    // Nothing on the canvas is touched until the pictures are there, so a failed load leaves the
    // former product in place.
    const loaded = await loadSceneImages(given);
    const processed = await processSceneImages(loaded, options.imageProcessing);
    const { designSprite: design } = this;
    if (request !== this.#request || !design) return;

    const { model, displacement, mastValue, light, cover: scenePicture } = toSquarePictures(loaded, processed);
    // Pixels times millimetres for each pixel: 1000 pixels at 0.25 make a side of 250.
    const side = model.width * (given.pxToMm ?? MOCKUP_PREVIEW_CONFIG.defaultModelPxToMm);
    const size = { width: side, height: side };
    this.mastValue = mastValue;
    if (isMockupDebugging()) console.log('mastValue', mastValue);

    this.#closeScene();
    this.#transformer.clear();
    options.resizeViewport?.(size);
    const toPicture = (canvas: HTMLCanvasElement) => new Picture(canvas, canvas.width, canvas.height);
    const pictures: ScenePictures = {
      model: toPicture(model),
      displacement: toPicture(displacement),
      light: light ? toPicture(light) : null,
    };
    const cover = scenePicture ? toPicture(scenePicture) : null;
    const preview = createPreviewNode(design, pictures, size, shadingValues(design, this.#viewport, this));
    this.scene = { size, pictures, cover, preview };
    // The cover is added after the preview so that it is drawn over it.
    this.#sceneContainer.addChild(preview, ...coverNodes(this.scene));
    // A first fit to the whole square, since the outline isn't known yet; `#traceModel` repeats it
    // with the real shape.
    if (autoAdjust) this.fitAndCenterDesign();
    this.#transformer.selected = [design];
    // Not awaited, as the scene can be used without the outline. The method catches its own
    // errors, so no rejection goes unhandled.
    void this.#traceModel(model, request, autoAdjust, options.initHistory);
  }

  async #traceModel(model: HTMLCanvasElement, request: number, autoAdjust: boolean, initHistory?: () => void) {
    try {
      const { path, scale } = await traceVisibleOutline(model);
      const { scene } = this;
      // The scene may have been replaced or closed during the tracing; this outline would then
      // belong to another product.
      if (request !== this.#request || !scene || !this.#sceneContainer) return;
      if (path) {
        scene.modelOutlinePath = new PathElement(null, { dPath: path, isFill: true });
        // Serves for measuring and hit tests only. It still has to be a child of the container to
        // have a place in the viewport.
        scene.modelOutlinePath.renderable = false;
        // The path is in pixels of a picture resized by `scale`. For a model of 1000 pixels, a
        // `scale` of 0.5 and a scene 250 wide, the factor is 250 / 500 = 0.5.
        scene.modelOutlinePath.scale.set(scene.size.width / (model.width * scale));
        this.#sceneContainer.addChild(scene.modelOutlinePath);
      }
      if (autoAdjust && !this.touchTransformer) this.fitAndCenterDesign();
      // Only now can the design count as outside the product, so its visibility is worked out
      // anew.
      this.#updateUniforms();
      initHistory?.();
    } catch (error) {
      // The scene stays usable: fitting goes on using the square, and the design counts as being
      // on the product. `initHistory` may not have been called.
      console.error('The outline of the product could not be traced:', error);
    }
  }

  /** The scene with the design, apart from the canvas: whoever asks for it destroys it. */
  exportPreview(): SceneNode | undefined {
    const { designSprite: design, scene } = this;
    if (!design || !scene) return undefined;
    const container = new SceneNode();
    const values = shadingValues(design, this.#viewport, this);
    container.addChild(createPreviewNode(design, scene.pictures, scene.size, values), ...coverNodes(scene));
    return container;
  }

  #closeScene(): void {
    const { scene } = this;
    if (!scene) return;
    this.scene = undefined;
    // The nodes go before the pictures they draw. The design isn't in this container and survives
    // the change of scene.
    this.#sceneContainer?.removeChildren().forEach(node => node.destroy());
    const { model, displacement, light } = scene.pictures;
    for (const picture of [model, displacement, light, scene.cover]) picture?.destroy();
  }
}

/** What lies over the printed product: a model's hair, straps. */
function coverNodes({ cover, size }: Pick<OpenScene, 'cover' | 'size'>): SceneNode[] {
  if (!cover) return [];
  const sprite = new SpriteNode(cover);
  sprite.name = 'mockup-scene';
  // Uses the cover's own width, since it may have other pixels than the model: 1000 pixels in a
  // scene of 250 give 0.25.
  sprite.scale.set(size.width / cover.width);
  return [sprite];
}
