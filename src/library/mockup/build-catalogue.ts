/*
 * Turns table rows and a set of scene files into the catalogue of mockups. The files are sorted
 * into folders first, then each row finds its folder by its model id, side and size and becomes an
 * item with pictures and measurements. The finished items are gathered into categories by the
 * first two characters of the model id, and views of the same model are merged into one entry.
 * Rows without a folder or usable files are left out with a note in the debug log.
 */
import { groupBy } from 'lodash-es';
import { debug } from './debug-log';
import type {
  ModelRow,
  Resource,
  SceneResources,
  DimensionInfo,
  CatalogueItem,
  Option,
  CatalogueEntry,
  MockupCategory,
} from './mockup-catalogue';

/**
 * A resource is either the value itself or a function that loads it, and callers needn't know
 * which.
 */
export async function resolve(resource: Resource | undefined): Promise<unknown> {
  return typeof resource === 'function' ? resource() : resource;
}

const ROOT = './assets/scenes/';
/**
 * Folder paths and looked-up paths both pass through here, so they match as map keys. 'a//b/'
 * becomes 'a/b', while a lone '/' stays.
 */
const normalise = (path: string) => path.replace(/\/+/g, '/').replace(/(.)\/$/, '$1');

/**
 * Missing or blank text gives NaN, which the callers filter out, and not 0, which would pass for a
 * real coordinate.
 */
const decimal = (text?: string) => (text?.trim() ? Number.parseFloat(text) : Number.NaN);

function measure({ pxToMm: scale, dimension = {} }: ModelRow): Pick<CatalogueItem, 'pxToMm' | 'dimensionInfos'> {
  // Centimetres times ten, divided by pixels: 5 cm for 100 px gives 0.5 mm per pixel. If either is
  // missing, one pixel counts as one millimetre.
  const pxToMm = scale?.px && scale.cm ? (decimal(scale.cm) * 10) / decimal(scale.px) : 1;
  const dimensionInfos = (['shoulder_width', 'length'] as const).flatMap((name): DimensionInfo[] => {
    const { startX, startY, endX, endY } = dimension[name] ?? {};
    const ends = [startX, startY, endX, endY].map(decimal) as [number, number, number, number];
    // A line with even one missing coordinate is left out, not measured from a guessed point.
    if (!ends.every(Number.isFinite)) return [];
    // The straight distance between the ends: from 0,0 to 300,400 is 500 px, which at 0.5 mm per
    // pixel makes 250 mm.
    const value = Math.hypot(ends[2] - ends[0], ends[3] - ends[1]) * pxToMm;
    // Valid ends can still give an unusable length, for instance when px is '0' and the scale
    // becomes infinite.
    if (!Number.isFinite(value)) debug('Invalid distance', startX, startY, endX, endY);
    return Number.isFinite(value) ? [{ name, value }] : [];
  });
  // Unknown values are left out altogether and not set to undefined, because build spreads this
  // object last and would overwrite what the data file supplied.
  return { ...(Number.isFinite(pxToMm) && { pxToMm }), ...(dimensionInfos.length && { dimensionInfos }) };
}

/**
 * Without a uuid the id is joined from the parts that aren't empty: model AB12 with side front and
 * no size gives AB12_front.
 */
const describe = (row: ModelRow): Omit<CatalogueItem, 'thumbnailImg'> => {
  const { modelId, side = '', size = '', uuid, isDefaultSize } = row;
  return {
    type: 'model',
    id: uuid || [modelId, side, size].filter(Boolean).join('_'),
    name: modelId,
    side,
    size,
    isDefaultSize: isDefaultSize.toUpperCase() === 'TRUE',
  };
};

type Files = Partial<Record<string, Resource>>;

/** File names are made of three parts: the name, the kind and the ending. */
const kindOf = (file: string) => file.split('.')[1] ?? '';

/** What belongs to the first name in a folder, by kind. */
function filesIn(folder: Record<string, Resource> | undefined): Files | undefined {
  // The first file decides the name. With a.model.png, a.scene.png and b.model.png, only the two
  // files of a are used, and of two files of the same kind the earlier one wins.
  const [first] = Object.keys(folder ?? {});
  if (!folder || !first) return undefined;
  const name = first.split('.')[0];
  const files: Files = {};
  for (const [file, resource] of Object.entries(folder))
    if (file.split('.')[0] === name) files[kindOf(file)] ??= resource;
  return files;
}

export async function buildCatalogue(
  rows: readonly ModelRow[],
  given: SceneResources | readonly string[],
): Promise<MockupCategory[]> {
  // A plain list of paths is turned into a map in which each path is its own resource.
  const resources: SceneResources = Array.isArray(given)
    ? Object.fromEntries((given as string[]).map(path => [path, path]))
    : (given as SceneResources);
  debug('model list', rows, resources);
  const folders = new Map<string, Record<string, Resource>>();
  for (const [path, resource] of Object.entries(resources)) {
    const cut = path.lastIndexOf('/');
    const folder = normalise(path.slice(0, cut));
    // The file name is kept apart from its folder, so a row needs a single lookup to get all files
    // of its directory.
    folders.set(folder, { ...folders.get(folder), [path.slice(cut + 1)]: resource });
  }

  const build = async (row: ModelRow, index: number): Promise<CatalogueItem | undefined> => {
    const { modelId, side = '', size = '' } = row;
    // Model AB12 with side front and size M leads to ./assets/scenes/AB/12/front/M. An empty side
    // or size simply drops out of the path.
    const root = normalise(`${ROOT}/${modelId.slice(0, 2)}/${modelId.slice(2)}`);
    const directory = normalise([root, side, size].filter(Boolean).join('/'));
    const folder = folders.get(directory);
    if (!folder) return void debug(`[ idx ${index} ] Directory ${directory} not found`);
    const files = filesIn(folder);
    if (!files) return void debug(`[ idx ${index} ] Resource not found`);
    // A thumbnail directly in the model's folder serves the views that don't bring their own.
    const shared = Object.entries(folders.get(root) ?? {}).find(([file]) => kindOf(file) === 'thumbnail')?.[1];
    const thumbnailImg = (await resolve(files.thumbnail ?? shared)) as string | undefined;
    // These pictures are passed on unresolved, so loaders among them aren't called while the
    // catalogue is built. Only the thumbnail and the data are awaited.
    const { model: modelImg, scene: sceneImg, displacement: displacementImg } = files;
    if (!modelImg) debug('Model image is missing', directory);
    if (!sceneImg) debug('Scene image is missing', directory);
    if (!thumbnailImg) debug('Thumbnail image is missing', directory);
    const pictures = { modelImg, sceneImg, displacementImg, thumbnailImg: thumbnailImg ?? '' };
    const more = (await resolve(files.data)) as object | undefined;
    // Later parts win: the data file can replace the description and the pictures, and
    // measurements from the row replace those of the data file.
    const item = { ...describe(row), ...pictures, ...more, ...measure(row) };
    debug(item);
    return item;
  };
  // A picture that can't be loaded takes away its own product only.
  const items = await Promise.all(
    rows.map((row, index) => build(row, index).catch(error => void debug(`[ idx ${index} ]`, error))),
  );

  const categories = new Map<string, CatalogueItem[]>();
  // Promise.all keeps the order of the rows, so the index still joins each item with its row, and
  // categories appear in the order of their first item.
  rows.forEach(({ modelId }, index) => {
    const [item, name] = [items[index], modelId.slice(0, 2)];
    if (item && !name) debug(`[ idx ${index} ] Category not found`);
    else if (item) categories.set(name, [...(categories.get(name) ?? []), item]);
  });
  return [...categories].map(([name, found]) => ({ name, items: groupModels(found) }));
}

const optionsOf = (values: readonly string[]): Option[] =>
  [...new Set(values.filter(Boolean))].map(value => ({ name: value, value }));

/** Views of the same model become one entry, in its first one's place. */
function groupModels(items: readonly CatalogueItem[]): CatalogueEntry[] {
  // The order comes from this list and not from the grouped object, since JavaScript would move
  // keys that look like whole numbers to the front.
  const names = [...new Set(items.map(({ name }) => name))];
  const byName = groupBy(items, 'name');
  return names.map((id): CatalogueEntry => {
    const views = byName[id];
    // A model with a single view stays a plain item and gets no options to choose from.
    if (views.length === 1) return views[0];
    const sideOptions = optionsOf(views.map(({ side }) => side));
    return {
      type: 'modelGroup',
      id,
      items: views,
      ...(sideOptions.length && { sideOptions }),
      sizeOptions: optionsOf(views.map(({ size }) => size)),
      defaultSize: views.find(({ isDefaultSize }) => isDefaultSize)?.size ?? '',
    };
  });
}
