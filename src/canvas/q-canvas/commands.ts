/*
 * Gathers short commands that pick elements by selection, query or id and hand the work to other
 * canvas operations or helpers. Splitting goes through `releaseObject`, which gets the elements
 * and the function that divides them.
 */
import type { PointLike } from '@/geometry/point';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { SceneElement } from '../contracts';
import { scaleDisplays } from '../model/scale-displays';
import type { ElementQuery } from './display-layer';
import type { QCanvas } from './q-canvas';
import { splitIntoSubPaths, splitTextToCharacters } from './split-elements';

/** Short commands of menus and tools, made of the canvas's other operations. */
export class CommandsMixin {
  /**
   * Selected elements that aren't compound paths are filtered out and not passed on.
   */
  releaseCompoundPath(this: QCanvas): SceneElement[] {
    return this.releaseObject(
      this.selected.filter(({ isCompoundPath }) => isCompoundPath),
      splitIntoSubPaths,
    );
  }

  releaseText(this: QCanvas): SceneElement[] {
    return this.releaseObject(
      this.selected.filter(({ type }) => type === DISPLAY_TYPE.TEXT),
      splitTextToCharacters,
    );
  }

  /** A new path element, drawn in millimetres. */
  addPathToViewport(
    this: QCanvas,
    dPath: string,
    layerColor: string,
    layerTag: string,
    isFill = false,
  ): SceneElement | null {
    const element = this.buildElement({ type: DISPLAY_TYPE.PATH, dPath, layerColor, layerTag, isFill });
    if (!element) return null;
    // With the origin at zero, the coordinates in `dPath` count directly as viewport millimetres.
    element.position.set(0, 0);
    this.addToDisplayLayer(element, { autoSelected: false });
    return element;
  }

  scaleDisplayObjects(
    this: QCanvas,
    { query, ...options }: { query?: ElementQuery; scale: PointLike; scaleStroke?: boolean; anchor?: string },
  ): SceneElement[] {
    const elements = this.getViewportDisplayObjects(query);
    scaleDisplays(elements, options);
    // Scaling elements moves neither the viewport nor its zoom, so the selection frame has to be
    // refreshed here.
    this.transformer.updateGroupBounds();
    return elements;
  }

  /** Where each element stands on the canvas's place in the page. */
  getDisplayGlobalPositionByIds(this: QCanvas, ids: string[]): Record<string, { point: PointLike }> {
    return Object.fromEntries(
      this.getViewportDisplayObjects(ids).map(element => {
        // The local box serves as a point: its x and y are its top left corner. For a turned
        // element this is that corner after turning, not the corner of an upright box around it.
        const { x, y } = element.toGlobal(element.getLocalBounds());
        return [element.id, { point: { x, y } }];
      }),
    );
  }
}
