import type { Matrix } from '@/geometry/matrix';
import { PathData } from '@/geometry/path-data';
import { DISPLAY_TYPE } from '@/protocol/canvas-defaults';
import type { ElementRecord, SceneElement, ToolCanvas } from '../../contracts';
import { getMatrixWithin } from '../../model/element-transform';
import { pickInheritableAttributes } from '../../model/inherited-attributes';
import { followOutlines, lookAgain, rememberNotes, type NotedPath } from '../../model/outline-notes';
import type { CanvasViewport } from '../view/canvas-viewport';
import { hasSameOutline, type ContourSnapshot } from './edited-path';

/** An element before a path has taken its place: it comes back when its nodes do. */
interface Original {
  contours: ContourSnapshot;
  record: ElementRecord;
  place: Matrix;
}

/** What a later edit has to know of the element, though that may be gone. */
export interface EditedElementMemory {
  /** What its successors keep of it. */
  origin?: ElementRecord;
  original?: Original;
  /** What a machine has noted on its outlines. */
  noted?: NotedPath;
}

/** The element whose nodes are edited. With the pen there is none, until undo leads back into what was drawn. */
export class EditedElement {
  readonly #memory: EditedElementMemory;
  /** Its nodes when the edit began: as long as they are there, it stays what it is. */
  #found: ContourSnapshot | undefined;

  constructor(
    private readonly canvas: ToolCanvas,
    private readonly viewport: CanvasViewport,
    private readonly given: SceneElement | string | undefined,
    { origin, original, noted }: EditedElementMemory,
  ) {
    const { element } = this;
    this.#memory = {
      origin: element ? originOf(element) : origin,
      original,
      noted: noted ?? (element && rememberNotes(element.customData, () => this.#pathOf(element))),
    };
  }

  /** As it is on the canvas now. */
  get element(): SceneElement | undefined {
    const { given } = this;
    if (typeof given === 'string') return this.canvas.find(given);
    // Undo may have put another object in its place.
    return given?.destroyed ? this.canvas.find(given.id) : given;
  }

  get memory(): EditedElementMemory {
    return { ...this.#memory };
  }

  #pathOf(element: SceneElement): PathData {
    return element.toPathData().clone().transform(getMatrixWithin(element, this.viewport));
  }

  begin(contours: ContourSnapshot): void {
    if (this.element) this.#found = contours;
  }

  /** A rectangle whose nodes were only looked at stays one. */
  isAsFound(contours: ContourSnapshot): boolean {
    return !!this.element && !!this.#found && hasSameOutline(contours, this.#found);
  }

  /** The path has changed: what was noted on its outlines goes with them. */
  followNotes(outline: () => string): void {
    const { noted } = this.#memory;
    if (noted) this.#memory.noted = lookAgain(noted, () => new PathData().addString(outline()));
  }

  #isOriginal(contours: ContourSnapshot): boolean {
    const { original } = this.#memory;
    return !!original && hasSameOutline(contours, original.contours);
  }

  /** Whether anything takes its place. */
  hasSuccessor(contours: ContourSnapshot, dPath: string): boolean {
    return !!dPath || this.#isOriginal(contours);
  }

  /** A path, or what the element was before, not yet on the canvas. */
  createSuccessor(contours: ContourSnapshot, dPath: string): SceneElement | undefined {
    const origin = this.#originWith(dPath);
    if (!this.#isOriginal(contours))
      return this.canvas.create(DISPLAY_TYPE.PATH, { dPath, ...(origin ?? this.canvas.currentLayer()) });
    const { record, place } = this.#memory.original!;
    const element = this.canvas.create(record.type!, { ...record, ...origin });
    element?.setFromMatrix(place);
    return element;
  }

  /** What a successor with another path keeps of it. */
  #originWith(dPath: string): ElementRecord | undefined {
    const { element } = this;
    const { origin, noted } = this.#memory;
    if (!element) return origin;
    const customData = noted && followOutlines(noted, () => new PathData().addString(dPath));
    return { ...originOf(element), customData };
  }

  /** Takes it off the canvas, and remembers what it was. */
  remove(): void {
    const { element } = this;
    if (!element) return;
    if (this.#found)
      this.#memory.original ??= {
        contours: this.#found,
        record: element.toJSON(this.viewport),
        place: element.localTransform.clone(),
      };
    this.canvas.destroy(element, { forceUploadCloud: true });
  }
}

const originOf = (element: SceneElement): ElementRecord => ({
  id: element.id,
  ...pickInheritableAttributes(element, 'outline'),
});
