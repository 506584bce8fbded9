/*
 * Finds the elements at a point, in the coordinates of the viewport. A click is first reduced to a
 * point and a button, and then, depending on the mode, the smallest element hit or the one nearest
 * to the point wins. Tolerances are meant in screen pixels and are divided by the zoom before use.
 * A separate method keeps everything under the pointer in `currentPenetrableTargets`.
 */
import type { PointLike } from '@/geometry/point';
import type { InteractiveElementOptions, SceneElement } from '../contracts';
import { DISPLAY_SCOPE } from '../enums';
import { descending } from '../grouping';
import { distanceToDisplay, isBeside } from '../model/hit-test';
import { isRightButton, type ScenePointerEvent } from '../scene';
import type { QCanvas } from './q-canvas';
import type { PointInput } from './pointer-events';

/** Which elements lie under a point. */
export class PickingMixin {
  /** The element that a click would pick. */
  getPenetrableElement(this: QCanvas, input: PointInput): SceneElement | undefined {
    const { point, rightClick } = this.readPointInput(input);
    return this._accuratePointSelect
      ? this.getMinDistElementByPoint(point, rightClick)
      : this.getMinAreaElementByPoint(point, rightClick);
  }

  readPointInput(this: QCanvas, input: PointInput): { point: PointLike; rightClick: boolean } {
    // A bare point is taken to be in viewport coordinates already; only events are converted.
    if ('point' in input) return { point: input.point, rightClick: !!input.rightClick };
    return { point: input.getLocalPosition(this.viewport), rightClick: isRightButton(input) };
  }

  /** Also those whose outline the pointer only just misses. */
  hitElements(this: QCanvas, point: PointLike, targets: SceneElement[]): SceneElement[] {
    const { viewport } = this;
    const hits = viewport.getPointClickElements(point, targets);
    if (!this.hitPadding) return hits;
    // A padding of 4 pixels at zoom 2 reaches 2 units, so the tolerance looks the same at every
    // zoom.
    const reach = this.hitPadding / viewport.scaled;
    const hit = new Set(hits);
    const global = viewport.toGlobal(point);
    // Direct hits come first and are not tested again, so no element is listed twice.
    return [...hits, ...targets.filter(target => !hit.has(target) && isBeside(point, target, viewport, reach, global))];
  }

  /** A right click also reaches locked elements, so that its menu can unlock them. */
  getMinAreaElementByPoint(this: QCanvas, point: PointLike, rightClick = false): SceneElement | undefined {
    const targets = this.getSelectionActiveTargets({ near: point, excludeHidden: true, excludeLock: !rightClick });
    const hits = this.hitElements(point, targets);
    // Transformer bounds include the zoom in both directions. Dividing by its square makes them
    // comparable with the plain width times height of other elements.
    const zoom = this.viewport.scaled ** 2;
    // Of a masked picture, what is seen counts.
    const area = (element: SceneElement) => {
      const own = element.getTransformerBounds?.();
      if (!own) return Math.abs(element.width * element.height);
      const { a, b, c, d } = own.transform;
      // The determinant tells how much the transform enlarges an area, turned or skewed as it may
      // be. Mirroring makes it negative, hence the absolute value.
      return (own.localBounds.width * own.localBounds.height * Math.abs(a * d - b * c)) / zoom;
    };
    // The smallest area wins, so a small shape can be picked even beneath a large one. Between
    // equal areas the higher one is taken, and without hits the result is undefined.
    return hits.sort((one, other) => area(one) - area(other) || other.zOrder - one.zOrder)[0];
  }

  getMinDistElementByPoint(this: QCanvas, point: PointLike, rightClick = false): SceneElement | undefined {
    const { viewport } = this;
    const reach = ACCURATE_REACH / viewport.scaled;
    const targets = this.getSelectionActiveTargets({ near: point, excludeHidden: true, excludeLock: !rightClick });
    const global = viewport.toGlobal(point);
    let nearest: SceneElement | undefined;
    // Starting at the reach rules out whatever is farther away. At zoom 3 the 6 pixels are 2
    // units.
    let least = reach;
    // From the top down, because at equal distance the first one found is kept.
    for (const element of targets.sort(descending)) {
      const distance = distanceToDisplay(point, element, viewport, reach, global);
      // An element exactly at the limit still counts, as long as nothing has been found yet.
      if (distance > least || (nearest && distance === least)) continue;
      nearest = element;
      least = distance;
    }
    return nearest;
  }

  getAccurateSelectionElementByPoint(
    this: QCanvas,
    point: PointLike,
    options?: InteractiveElementOptions,
  ): SceneElement[] {
    return this.viewport.getPointClickElements(point, this.getSelectionActiveTargets(options));
  }

  /** Everything under the pointer, hidden and locked elements too. */
  getCurrentPenetrableTargets(this: QCanvas, event: ScenePointerEvent): void {
    const point = event.getLocalPosition(this.viewport);
    const scope = this.modeManager.curSubEditMode?.selectScope ?? DISPLAY_SCOPE.DISPLAY_LAYER;
    // A mode may name its elements itself; such a list is used as it stands, without a search near
    // the point.
    const targets = Array.isArray(scope) ? scope : this.viewport.getInteractiveElements({ scope, near: point });
    this.currentPenetrableTargets = this.hitElements(point, targets);
  }
}

/** How near a click has to come to an element, in screen pixels. */
const ACCURATE_REACH = 6;
