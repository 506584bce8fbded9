import { Point, type PointLike } from '@/geometry/point';
import type { SceneNode } from './scene-node';

/** What the canvas needs of the page's pointer event; the event itself fits. */
export interface SourcePointerEvent {
  type: string;
  pointerId: number;
  pointerType: string;
  button: number;
  buttons: number;
  shiftKey: boolean;
  ctrlKey: boolean;
  altKey: boolean;
  metaKey: boolean;
  clientX: number;
  clientY: number;
  timeStamp: number;
  target?: unknown;
  preventDefault?(): void;
}

export type ScenePointerEventType =
  | 'pointerdown'
  | 'pointermove'
  | 'pointerup'
  | 'pointerupoutside'
  | 'pointercancel'
  | 'pointerover'
  | 'pointerout'
  | 'pointertap';

/** A pointer event on its way from the node that was hit up to the root. */
export class ScenePointerEvent {
  readonly global = new Point();
  /** The innermost node that was hit. */
  target: SceneNode | null = null;
  /** The node whose listeners run now. */
  currentTarget: SceneNode | null = null;
  /** The page's event happened on the canvas element itself, not on a panel over it. */
  isInView = true;
  /** Set by whoever moved something on this event. */
  moveDelta: PointLike | undefined = undefined;
  stopped = false;
  /** How many fingers are on the canvas; 1 for a mouse or pen. */
  fingers = 1;

  constructor(
    readonly type: ScenePointerEventType,
    readonly originalEvent: SourcePointerEvent,
  ) {}

  get pointerId() {
    return this.originalEvent.pointerId;
  }
  get pointerType() {
    return this.originalEvent.pointerType;
  }
  get button() {
    return this.originalEvent.button;
  }
  get shiftKey() {
    return this.originalEvent.shiftKey;
  }

  stopPropagation(): void {
    this.stopped = true;
  }

  getLocalPosition<T extends PointLike = Point>(node: SceneNode, out?: T): T {
    return node.toLocal(this.global, null, out);
  }
}

export const isRightButton = ({ button }: ScenePointerEvent): boolean => button === 2;

interface Press {
  path: SceneNode[];
}

/**
 * Finds the node under the pointer and lets the event rise from there to the root. The root counts as hit everywhere.
 * Nodes on which a pointer was pressed hear its moves wherever it goes, and `pointerupoutside` when it is let go
 * elsewhere; so a drag never loses its pointer.
 */
export class SceneInteraction {
  root: SceneNode | null = null;
  /** Hears which cursor the node under the pointer asks for. */
  onCursor: (cursor: string) => void = () => {};
  #presses = new Map<number, Press>();
  #over = new Map<number, SceneNode[]>();

  /** The innermost interactive node at a point of the root's coordinates; later and higher ones first. */
  hitTest(global: PointLike, root = this.root): SceneNode | null {
    return root && search(root, global);
  }

  hitPath(global: PointLike): SceneNode[] {
    return pathOf(this.hitTest(global) ?? this.root);
  }

  pointerDown(event: SourcePointerEvent, global: PointLike): ScenePointerEvent {
    const path = this.hitPath(global);
    this.#presses.set(event.pointerId, { path });
    const down = this.dispatch('pointerdown', event, global, path);
    this.#showCursor(path);
    return down;
  }

  pointerMove(event: SourcePointerEvent, global: PointLike): ScenePointerEvent {
    const path = this.hitPath(global);
    this.#updateOver(event, global, path);
    const press = this.#presses.get(event.pointerId);
    const pressedOnly = press?.path.filter(node => !node.destroyed && !path.includes(node)) ?? [];
    const move = this.dispatch('pointermove', event, global, [...pressedOnly, ...path]);
    this.#showCursor(path);
    return move;
  }

  pointerUp(event: SourcePointerEvent, global: PointLike): ScenePointerEvent {
    const path = this.hitPath(global);
    const press = this.#presses.get(event.pointerId);
    this.#presses.delete(event.pointerId);
    const up = this.dispatch('pointerup', event, global, path);
    if (press) {
      const outside = press.path.filter(node => !node.destroyed && !path.includes(node));
      if (outside.length) this.dispatch('pointerupoutside', event, global, outside);
      const tapped = path.filter(node => !node.destroyed && press.path.includes(node));
      if (tapped.length) this.dispatch('pointertap', event, global, tapped);
    }
    this.#showCursor(path);
    return up;
  }

  pointerCancel(event: SourcePointerEvent, global: PointLike): void {
    const press = this.#presses.get(event.pointerId);
    this.#presses.delete(event.pointerId);
    const path = press?.path.filter(node => !node.destroyed) ?? [];
    this.dispatch('pointercancel', event, global, path.length ? path : pathOf(this.root));
  }

  /** The pointer has left the canvas. */
  pointerLeave(event: SourcePointerEvent, global: PointLike): void {
    this.#updateOver(event, global, []);
    this.#showCursor([]);
  }

  /** Lets one event rise along a path of nodes, innermost first. */
  dispatch(
    type: ScenePointerEventType,
    source: SourcePointerEvent,
    global: PointLike,
    path: readonly SceneNode[],
  ): ScenePointerEvent {
    const event = new ScenePointerEvent(type, source);
    event.global.copyFrom(global);
    if (source.pointerType === 'touch') event.fingers = this.#presses.size;
    this.configure(event);
    event.target = path[0] ?? null;
    for (const node of path) {
      if (event.stopped) break;
      if (node.destroyed) continue;
      event.currentTarget = node;
      node.emit(type, event);
    }
    return event;
  }

  /** A place for what a derived class knows of the page's event. */
  protected configure(_event: ScenePointerEvent): void {}

  #updateOver(source: SourcePointerEvent, global: PointLike, path: SceneNode[]): void {
    const before = this.#over.get(source.pointerId) ?? [];
    const left = before.filter(node => !node.destroyed && !path.includes(node));
    const entered = path.filter(node => !before.includes(node));
    if (path.length) this.#over.set(source.pointerId, path);
    else this.#over.delete(source.pointerId);
    if (left.length) this.dispatch('pointerout', source, global, left);
    if (entered.length) this.dispatch('pointerover', source, global, entered);
  }

  /** Something other than the pointer may have changed the cursor at a place. */
  refreshCursor(global: PointLike): void {
    this.#showCursor(this.hitPath(global));
  }

  /** After the listeners, which may have changed it. */
  #showCursor(path: SceneNode[]): void {
    this.onCursor(path.find(node => node.cursor)?.cursor ?? 'default');
  }
}

function pathOf(node: SceneNode | null): SceneNode[] {
  const path: SceneNode[] = [];
  for (let up = node; up; up = up.parent) if (up.interactive || !up.parent) path.push(up);
  return path;
}

function search(node: SceneNode, global: PointLike): SceneNode | null {
  if (!node.visible || node.destroyed) return null;
  const world = node.worldTransform;
  if (Math.abs(world.determinant) < 1e-18) return null;
  if (node.mask && !maskContains(node.mask, global)) return null;
  // A hit area stands for the node with all that it holds.
  if (node.hitArea) {
    const { x, y } = world.applyInverse(global);
    if (!node.hitArea.contains(x, y)) return null;
  }
  if (node.interactiveChildren && node.children.length) {
    const children = node.childrenNear(global);
    for (let i = children.length - 1; i >= 0; i--) {
      const found = search(children[i], global);
      if (found) return found;
    }
  }
  if (!node.interactive) return null;
  return node.hitArea || node.containsPoint(world.applyInverse(global)) ? node : null;
}

function maskContains(mask: SceneNode, global: PointLike): boolean {
  const local = mask.worldTransform.applyInverse(global);
  return mask.containsPoint(local) || mask.children.some(child => maskContains(child, global));
}
