import type { SceneNode } from '../scene';

/** Turns a file into a tree of elements; `result` is null when that failed. */
type ResourceLoader = (resource: {
  source: unknown;
  parseColor?: boolean;
  [option: string]: unknown;
}) => Promise<{ result: SceneNode | null; lossFonts?: unknown }>;

const loaders = new Map<string, ResourceLoader>();

/** How resources of one kind become elements. */
export function registerResourceLoader(name: string, load: ResourceLoader): void {
  loaders.set(name, load);
}

/** A tree of elements outside any canvas, in millimetres; an error names the loader when there is none. */
export async function loadResource(
  name: string,
  resource: unknown,
): Promise<{ result: SceneNode; lossFonts?: unknown }> {
  const loaded = await loaders.get(name)?.(resource as Parameters<ResourceLoader>[0]);
  if (!loaded?.result) throw new Error(`load res error, loader name: ${name}.`);
  return { ...loaded, result: loaded.result };
}
