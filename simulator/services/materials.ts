/*
 * Answers for a library of materials held in memory: lists and changes, lookups by id or code,
 * users' own materials, and suggestions for a photo. The built-in materials and further ones
 * derived from them fill one map at the start, from which the routes read. Users' own are kept
 * apart, by user, and go to the data folder whenever one is added. Photos are compared by colour
 * and grain with pictures read from the project's folder.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import { builtInMaterials } from '../../src/library/materials/built-in-materials';
import type { Material } from '../../src/protocol/materials';
import type { Accounts } from './account';
import type { DataFolder } from './data-folder';
import { htmlPage } from './html';
import { addPage, searchPage } from './material-pages';
import { Reply, ServiceFailure, type ServiceSimulator, type SimulatedRequest } from './server';

/**
 * Depends on the working directory, so the process must be started in the project's root.
 */
const PICTURES = join(process.cwd(), 'src/pages/public');
/**
 * Fixed, so the further materials do not look newer after each restart to an application that has
 * them already.
 */
const NOW = 1_798_761_600;

/** Materials that only the service knows at first: the built-in ones in other thicknesses and colours. */
const FURTHER = [
  { id: 2001, of: 1001, en: 'Basswood 5 mm', zh: '椴木 5 mm', thickness: 5, slower: 0.55 },
  { id: 2002, of: 1002, en: 'Birch plywood 6 mm', zh: '桦木胶合板 6 mm', thickness: 6, slower: 0.4 },
  { id: 2003, of: 1003, en: 'Walnut veneer', zh: '胡桃木皮', thickness: 0.6, slower: 2.4 },
  { id: 2004, of: 1009, en: 'Leather 3 mm', zh: '皮革 3 mm', thickness: 3, slower: 0.7 },
  { id: 2005, of: 1012, en: 'Acrylic, black 5 mm', zh: '黑色亚克力 5 mm', thickness: 5, slower: 0.5 },
  { id: 2006, of: 1008, en: 'Card 200 g', zh: '卡纸 200 克', thickness: 0.25, slower: 1.4 },
];

const further = (): Material[] =>
  FURTHER.map(({ id, of, en, zh, thickness, slower }) => {
    // Each `of` must be the id of a built-in material, or the start fails two lines on.
    const origin = builtInMaterials.find(material => material.id === of)!;
    // A row keeps its ending and takes the new material's id in front: 100103 becomes 200103 for
    // material 2001. A speed of 100 with `slower` 0.55 becomes 55, and no speed falls below 1.
    const machineParas = origin.machineParas!.map(row => ({
      ...row,
      id: Number(`${id}${String(row.id).slice(4)}`),
      speed: Math.max(1, Math.round(Number(row.speed) * slower)),
    }));
    // Pictures come from the origin unchanged, so a photo is equally far from both.
    return { ...origin, id, name: { en, zh }, thickness, xcode: `LW${id}`, updatedAt: NOW, machineParas };
  });

type Look = [red: number, green: number, blue: number, grain: number];

/** The mean colour of a picture, and how much it varies. */
async function lookOf(picture: Uint8Array): Promise<Look> {
  const { channels } = await sharp(picture).resize(96, 96, { fit: 'cover' }).removeAlpha().stats();
  const [red, green, blue] = channels.map(({ mean }) => mean) as [number, number, number];
  // Grain is the mean of the channels' standard deviations: 10, 20 and 30 give 20, one flat colour
  // gives 0.
  return [red, green, blue, channels.reduce((sum, { stdev }) => sum + stdev, 0) / channels.length];
}

/** Whether a machine can work on a material; without a machine each will do. */
const isFor =
  (device: string | null) =>
  ({ machineParas }: Material): boolean =>
    !device || machineParas!.some(row => row.deviceMode?.code === device);

const MOST_ALIKE = 4;
/**
 * A distance as `findAlike` measures it; materials this far away or farther are left out.
 */
const LEAST_ALIKE = 45;

/** The maker's library of materials: what it holds, what is new, users' own, and what looks like a photo. */
export class Materials {
  /** Which ways of recognition the application may offer. */
  frontConfig: Record<string, unknown> = {
    'material-cr': { open: true },
    'material-cr-unsupport-device': [],
    'material-qr': { open: true },
    'material-qr-unsupport-device': [],
  };
  /** By id. A test may change a record: with a later `updatedAt` the application takes it over. */
  readonly records = new Map<number, Material>();
  /**
   * By the user's uid. Read once at the start and written back whole.
   */
  readonly #own: Record<string, Material[]>;
  /**
   * Measured at the first photo and kept, so records put into the map later are not compared.
   */
  #looks?: Promise<[Material, Look][]>;
  #photos = 0;

  constructor(
    simulator: ServiceSimulator,
    private readonly data: DataFolder,
    private readonly accounts: Accounts,
  ) {
    // Keys are numbers, so lookups must convert ids that arrive as text, as `find` does.
    for (const material of [...builtInMaterials, ...further()]) this.records.set(Number(material.id), material);
    this.#own = data.read<Record<string, Material[]>>('materials', {});

    simulator
      .offer(() => ({ materialRecognitionKey: 'loomwork0001' }))
      .family('materials', '/v1/kvx/material', '/v2/kvx/material', '/v2/kvx/my/materials', '/v1/kvx/front_config')
      .on('GET', '/v2/kvx/materials', ({ query }) => {
        // The filter has made a new array, so sorting it in place leaves the records' order alone.
        const list = this.listFor(query.get('device'));
        return { list: list.sort((one, other) => Number(other.updatedAt) - Number(one.updatedAt)) };
      })
      .on('POST', '/v2/kvx/materials/increment', ({ body }) => ({
        addDetail: [],
        updateDetail: this.newerThan(body.data),
      }))
      .on('POST', '/v2/kvx/materials/ids', ({ body }) => (body.ids as number[]).flatMap(id => this.find(id) ?? []))
      .on('POST', '/v2/kvx/materials/keys', ({ body }) => (body.keys as string[]).flatMap(key => this.find(key) ?? []))
      .on('GET', '/v2/kvx/material-para/:id', (_, { id }) => this.get(id))
      .on('GET', '/v2/kvx/material-para/update/:id', ({ query }, { id }) => {
        const material = this.get(id);
        // Null tells the application that its copy is still current; an unknown id fails in `get`
        // before that.
        return Number(material.updatedAt) > Number(query.get('updatedAt')) ? material : null;
      })
      .on('GET', '/v2/kvx/my/materials', request => {
        // Missing, zero or unreadable numbers count as 1. Pages start at 1: page 2 of size 10 is
        // entries 10 to 19.
        const numberOf = (name: string) => Number(request.query.get(name)) || 1;
        const [page, size] = [numberOf('current'), numberOf('pageSize')];
        return { list: this.ownOf(request).slice((page - 1) * size, page * size) };
      })
      .on('POST', '/v2/kvx/my/materials', request => this.addOwn(request))
      .on('GET', '/v1/kvx/front_config/keys', ({ query }) =>
        Object.fromEntries((query.get('key') ?? '').split(',').map(key => [key, this.frontConfig[key]])),
      )
      .on('POST', '/v1/kvx/material/cr/recommend', ({ body }) => this.recommend(body.imageUrl, body.device))
      .on('GET', '/search', ({ query }) => {
        const device = query.get('device') ?? '';
        return htmlPage(searchPage(device, this.listFor(device)));
      })
      .on('GET', '/add-material', ({ query }) => htmlPage(addPage(this.listFor(query.get('device')))))
      .on('GET', '/images/materials/:name', async (_, { name }) => {
        // Slashes and other unusual signs are dropped, so `a/b.svg` reads `ab.svg`.
        const picture = await readFile(join(PICTURES, 'images/materials', name.replace(/[^\w.-]/g, '')));
        // The header lets pages of another origin read the picture's data.
        return new Reply(picture, 'image/svg+xml', 200, { 'access-control-allow-origin': '*' });
      });
  }

  private all(): Material[] {
    return [...this.records.values()];
  }

  private listFor(device: string | null): Material[] {
    return this.all().filter(isFor(device));
  }

  /** What has changed since the application got it. */
  private newerThan(known: { id: number; updatedAt: number }[]): Material[] {
    const times = new Map(known.map(({ id, updatedAt }) => [id, updatedAt]));
    // A material the application did not name counts as known for ever, so this reports changes
    // but no additions. An equal time is no change either.
    return this.all().filter(({ id, updatedAt }) => Number(updatedAt) > (times.get(Number(id)) ?? Infinity));
  }

  private ownOf(request: SimulatedRequest): Material[] {
    // Hands out the stored array itself, creating it for a new user; `addOwn` relies on this when
    // it pushes.
    return (this.#own[this.accounts.userOf(request).uid] ??= []);
  }

  /** A user's own material is like another one, and takes more or less of its speed. */
  private addOwn(request: SimulatedRequest): void {
    const { name, thickness, like, speed } = request.body;
    const origin = this.get(like);
    // The time in milliseconds serves as id, far above the four-digit ones of the library. Times
    // 100 it leaves room for 100 distinct row ids.
    const id = Date.now();
    const machineParas = origin.machineParas!.map((row, index) => ({
      ...row,
      id: id * 100 + index,
      speed: Math.max(1, Math.round((Number(row.speed) * Number(speed)) / 100)),
    }));
    // An empty, zero or unreadable thickness becomes null.
    const own = { ...origin, id, name: { en: name, zh: name }, thickness: Number(thickness) || null, machineParas };
    this.ownOf(request).push({ ...own, channel: '/user/', xcode: '', updatedAt: Math.floor(id / 1000) });
    this.data.write('materials', this.#own);
  }

  /** What looks like the photo. */
  private async recommend(address: string, device: string | null) {
    const photo = await fetch(address);
    if (!photo.ok) throw new ServiceFailure(10004, 'no such photo');
    const alike = await this.findAlike(new Uint8Array(await photo.arrayBuffer()));
    // Filtered by machine before cutting, so unsuitable materials do not use up the places.
    return { taskId: `photo-${++this.#photos}`, materials: alike.filter(isFor(device)).slice(0, MOST_ALIKE) };
  }

  /** By its id or the code that stands on the sheet. */
  private find(key: string | number): Material | undefined {
    // A code such as LW2001 is no number, finds nothing in the map and is then compared with each
    // `xcode`. Users' own materials are not searched.
    return this.records.get(Number(key)) ?? this.all().find(({ xcode }) => xcode === key);
  }

  /**
   * For routes that need a material: it throws where `find` gives undefined, which the lists of
   * ids and keys simply skip.
   */
  private get(key: string | number): Material {
    const found = this.find(key);
    if (!found) throw new ServiceFailure(10004, 'no such material');
    return found;
  }

  /** The closest in colour and grain first. */
  private async findAlike(photo: Uint8Array): Promise<Material[]> {
    // The promise is stored, not its result, so photos that arrive together share one reading of
    // the pictures.
    this.#looks ??= Promise.all(
      this.all().map(async (material): Promise<[Material, Look]> => {
        const picture = await readFile(join(PICTURES, (material.images as string[])[0]));
        return [material, await lookOf(picture)];
      }),
    );
    const seen = await lookOf(photo);
    // Straight-line distance over all four values: looks that differ by 3 in red and 4 in green
    // are 5 apart.
    const distance = (look: Look) => Math.hypot(...look.map((value, index) => value - seen[index]));
    return (await this.#looks)
      .map(([material, look]) => ({ material, away: distance(look) }))
      .filter(({ away }) => away < LEAST_ALIKE)
      .sort((one, other) => one.away - other.away)
      .map(({ material }) => material);
  }
}
