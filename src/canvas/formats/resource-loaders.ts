import type { ResourceLoader } from '../q-canvas/image-tools';

const loaders = new Map<string, ResourceLoader>();

/** How resources of one kind become elements. */
export function registerResourceLoader(name: string, load: ResourceLoader): void {
  loaders.set(name, load);
}

/** A tree of elements outside any canvas, in millimetres; an error names the loader when there is none. */
export async function loadResource(name: string, resource: unknown): ReturnType<ResourceLoader> {
  const load = loaders.get(name);
  const loaded = load && (await load(resource as Parameters<ResourceLoader>[0]));
  if (!loaded?.result) throw new Error(`load res error, loader name: ${name}.`);
  return loaded;
}
