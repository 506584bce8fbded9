import type { SceneNode } from './scene-node';

/** What of a node a drawing of the scene has to bring up to date. */
export const Change = {
  Transform: 1,
  Appearance: 2,
  Content: 4,
  Children: 8,
  All: 15,
} as const;

/** Hears of changes anywhere in a scene; the root node holds it. */
export interface SceneObserver {
  changed(node: SceneNode): void;
}
