import type { PointLike } from '@/geometry/point';
import type { RectangleLike } from '@/geometry/rectangle';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { ElementRecord, InteractiveElementOptions, SceneElement } from '../../contracts';
import { getDisplaysInRect, hitTestDisplaysAtPoint } from '../../model/hit-test';
import type { SceneNode } from '../../scene';
import type { MarkerOptions } from './capture-point-marker';
import { WorkArea } from './work-area';

/** How near, in screen pixels, a click must come to an element. */
const TOUCH_TOLERANCE = 6;

/** The camera and the layers of one canvas. World units are millimetres of the work area. */
export class CanvasViewport extends WorkArea {
  // ---- layers

  addToLayer<T extends SceneNode>(element: T): T {
    return this.displayLayer.addChild(element);
  }

  addToContainer(node: SceneNode, name?: string): void {
    if (name === 'bgLayer') this.bgLayer.addChild(node);
    else if (name === 'displayLayer') this.displayLayer.addChild(node);
    else if (name !== 'tempLayer') this.addChild(node);
    else this.tempLayer?.addChild(node);
  }

  getContainer(scope?: string): SceneNode {
    return scope === 'tempLayer' && this.tempLayer ? this.tempLayer : this.displayLayer;
  }

  get displayLayerVisible(): boolean {
    return this.displayLayer.visible;
  }
  set displayLayerVisible(visible: boolean) {
    this.displayLayer.visible = visible;
  }

  clearLayer(): void {
    for (const element of this.getInteractiveElements()) {
      let { parent } = element;
      element.destroy({ children: true });
      while (parent && parent !== this.displayLayer && !parent.children.length) {
        const empty = parent;
        parent = parent.parent;
        empty.destroy();
      }
    }
  }

  updateInteractivedDisplay(attributes: ElementRecord): void {
    for (const element of this.getInteractiveElements()) element.parseJSON(attributes);
  }

  // ---- queries

  getInteractiveElements(options: InteractiveElementOptions = {}): SceneElement[] {
    const { scope, ids, excludeIds, near } = options;
    if (Array.isArray(scope)) return scope;
    if (scope === 'tempLayer' && !this.tempLayer) return [];
    const container = this.getContainer(scope);
    if (!container.visible) return [];
    const wanted = ids && new Set(ids);
    const unwanted = excludeIds && new Set(excludeIds);
    const passes = (element: SceneElement) =>
      element.interactive &&
      (!wanted || wanted.has(element.id)) &&
      !unwanted?.has(element.id) &&
      !(options.excludeHidden && !element.visible) &&
      !(options.excludeLock && !element.enableTransform) &&
      !(options.excludeOutSide && this.isOutSide(element, options.outSideRange, options.outSideTolerance)) &&
      !(options.excludeNoVisiblePainted && !element.hasVisiblePaintArea());
    const found: SceneElement[] = [];
    const walk = (nodes: readonly SceneNode[]) => {
      for (const child of nodes as SceneElement[]) {
        if (passes(child)) found.push(child);
        else if (child.type !== DISPLAY_TYPE.TEXT && child.type !== DISPLAY_TYPE.BITMAP) walk(child.children);
      }
    };
    const isIndexed = near && container === this.displayLayer;
    walk(isIndexed ? this.displayLayer.childrenAround(near, TOUCH_TOLERANCE / this.scaled) : container.children);
    return found;
  }

  isOutSide(element: SceneElement, range?: RectangleLike, tolerance = 0.001): boolean {
    const area = range ?? { x: 0, y: 0, width: this.worldWidth, height: this.worldHeight };
    const { left, right, top, bottom } = this.getGroupBounds([element], true);
    return (
      right < area.x - tolerance ||
      bottom < area.y - tolerance ||
      left > area.x + area.width + tolerance ||
      top > area.y + area.height + tolerance
    );
  }

  getPointClickElements(
    point: PointLike,
    candidates: SceneElement[] = this.getInteractiveElements({ excludeHidden: true }),
  ): SceneElement[] {
    return hitTestDisplaysAtPoint(point, candidates, this, { scale: this.scale.x, touchTor: TOUCH_TOLERANCE });
  }

  getRegionalElements(
    start: PointLike,
    end: PointLike,
    candidates: SceneElement[] = this.getInteractiveElements(),
  ): SceneElement[] {
    return getDisplaysInRect(start, end, candidates, this);
  }

  /** Shows the marker and only the region it may reach; the answer restores what was, and picks the place if asked to. */
  setupAssistantEle(options: MarkerOptions): (confirm?: boolean) => void {
    const { mask, confirm, clearFn } = this.marker.setup(this.worldWidth, this.worldHeight, options);
    const covered = [this.getChildByName('AXIS_MASK'), options.gridInstance, this.bgLayer].filter(node => !!node);
    const masks = covered.map(node => node.mask);
    for (const node of covered) node.mask = mask;
    return (confirmed = false) => {
      covered.forEach((node, i) => (node.mask = masks[i]));
      if (confirmed) confirm();
      clearFn();
    };
  }
}
