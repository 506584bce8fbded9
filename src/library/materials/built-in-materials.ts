import { OFFICIAL_MATERIAL_CHANNEL, type Material, type MaterialRow } from '@/protocol/materials';
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';

/** Power in percent, speed in millimetres a second, passes, lines per centimetre. */
type Setting = [power: number, speed: number, passes?: number, density?: number];

interface Recipe {
  id: number;
  name: string;
  chinese: string;
  picture: string;
  thickness: number | null;
  burns?: boolean;
  category: string;
  /** For a laser of 20 W. What is missing can't be done. */
  cut?: Setting;
  score?: Setting;
  fill?: Setting;
  photo?: Setting;
}

const MODEL = { id: 51, code: 'Marlo', name: 'Marlo' };
/** A stronger laser does the same in less time. */
const WATTS = { 10: 0.5, 20: 1, 40: 1.8 };
const UPDATED = 1_767_225_600;

const { VECTOR_CUTTING, VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, BITMAP_ENGRAVING } = PROCESSING_TYPE;
const { LASER_PLANE, LASER_CYLINDER } = PROCESSING_MODE;

const RECIPES: Recipe[] = [
  {
    ...{ id: 1001, name: 'Basswood 3 mm', chinese: '椴木 3 mm', picture: 'basswood', thickness: 3 },
    ...{ burns: true, category: 'Wood' },
    ...{ cut: [100, 10], score: [15, 120], fill: [60, 160, 1, 100], photo: [45, 200, 1, 100] },
  },
  {
    ...{ id: 1002, name: 'Plywood 3 mm', chinese: '胶合板 3 mm', picture: 'plywood', thickness: 3 },
    ...{ burns: true, category: 'Wood' },
    ...{ cut: [100, 8], score: [18, 120], fill: [60, 180, 1, 100], photo: [50, 220, 1, 100] },
  },
  {
    ...{ id: 1003, name: 'Walnut 3 mm', chinese: '胡桃木 3 mm', picture: 'walnut', thickness: 3 },
    ...{ burns: true, category: 'Wood' },
    ...{ cut: [100, 6], score: [20, 110], fill: [70, 150, 1, 100], photo: [60, 180, 1, 100] },
  },
  {
    ...{ id: 1004, name: 'Cherry 3 mm', chinese: '樱桃木 3 mm', picture: 'cherry', thickness: 3 },
    ...{ burns: true, category: 'Wood' },
    ...{ cut: [100, 7], score: [18, 110], fill: [65, 160, 1, 100], photo: [55, 190, 1, 100] },
  },
  {
    ...{ id: 1005, name: 'Bamboo 3 mm', chinese: '竹板 3 mm', picture: 'bamboo', thickness: 3 },
    ...{ burns: true, category: 'Wood' },
    ...{ cut: [100, 5], score: [20, 110], fill: [65, 170, 1, 100], photo: [55, 200, 1, 100] },
  },
  {
    ...{ id: 1006, name: 'MDF 3 mm', chinese: '密度板 3 mm', picture: 'mdf', thickness: 3 },
    ...{ burns: true, category: 'Wood' },
    ...{ cut: [100, 5, 2], score: [20, 120], fill: [60, 200, 1, 100], photo: [50, 220, 1, 100] },
  },
  {
    ...{ id: 1007, name: 'Kraft board', chinese: '牛皮纸板', picture: 'kraft-board', thickness: 1 },
    ...{ burns: true, category: 'Paper' },
    ...{ cut: [80, 40], score: [10, 150], fill: [25, 250, 1, 100], photo: [20, 280, 1, 100] },
  },
  {
    ...{ id: 1008, name: 'Card 300 g', chinese: '卡纸 300 克', picture: 'card', thickness: 0.4 },
    ...{ burns: true, category: 'Paper' },
    ...{ cut: [60, 60], score: [8, 160], fill: [18, 300, 1, 100], photo: [15, 320, 1, 100] },
  },
  {
    ...{ id: 1009, name: 'Leather 2 mm', chinese: '皮革 2 mm', picture: 'leather', thickness: 2 },
    ...{ burns: true, category: 'Leather' },
    ...{ cut: [100, 12, 2], score: [15, 130], fill: [40, 220, 1, 100], photo: [35, 240, 1, 100] },
  },
  {
    ...{ id: 1010, name: 'Cork 2 mm', chinese: '软木 2 mm', picture: 'cork', thickness: 2 },
    ...{ burns: true, category: 'Wood' },
    ...{ cut: [90, 20], score: [12, 140], fill: [30, 240, 1, 100], photo: [25, 260, 1, 100] },
  },
  {
    ...{ id: 1011, name: 'Felt 3 mm', chinese: '毛毡 3 mm', picture: 'felt', thickness: 3 },
    ...{ burns: true, category: 'Fabric' },
    ...{ cut: [80, 20], score: [10, 150], fill: [22, 260, 1, 80] },
  },
  {
    ...{ id: 1012, name: 'Acrylic, black 3 mm', chinese: '黑色亚克力 3 mm', picture: 'acrylic-black', thickness: 3 },
    ...{ category: 'Plastic' },
    ...{ cut: [100, 3, 2], score: [30, 100], fill: [60, 180, 1, 120], photo: [50, 200, 1, 120] },
  },
  {
    ...{ id: 1013, name: 'Slate coaster', chinese: '石板杯垫', picture: 'slate', thickness: 5, category: 'Stone' },
    ...{ score: [60, 80], fill: [80, 160, 1, 120], photo: [70, 180, 1, 120] },
  },
  {
    ...{ id: 1014, name: 'Stainless steel', chinese: '不锈钢', picture: 'steel', thickness: 1, category: 'Metal' },
    ...{ score: [100, 20], fill: [100, 40, 1, 200], photo: [100, 50, 1, 200] },
  },
  {
    ...{ id: 1015, name: 'Aluminum, red', chinese: '红色铝片', picture: 'aluminium-red', thickness: 1 },
    ...{ category: 'Metal', score: [40, 100], fill: [60, 160, 1, 160], photo: [50, 180, 1, 160] },
  },
];

/** A card that was engraved with steps of power and speed, drawn in a square of 180. */
function testCard() {
  const powers = [20, 30, 40, 50, 60, 70, 80, 90];
  const speeds = [400, 350, 300, 250, 200, 160, 120, 80];
  const [left, top, step, side] = [37, 32, 16, 13];
  const list = speeds.flatMap((speed, row) =>
    powers.map((power, col) => {
      const [x, y] = [left + col * step, top + row * step];
      return { data: { power, speed }, point: [x, y, x + side, y + side], row, col };
    }),
  );
  const image = '/images/materials/basswood-test-card.svg';
  return {
    matrixInfo: { image, list },
    paraMatrix: {
      ...{ minPower: 20, maxPower: 90, minSpeed: 80, maxSpeed: 400, row: speeds.length, col: powers.length },
      ...{ rowSpacing: step - side, colSpacing: step - side, xOffset: left, yOffset: top },
      ...{ elementWidth: side, elementHeight: side, frontImg: image, reverseImg: '', matrixPoint: [] },
    },
  };
}

function rowsOf({ id, cut, score, fill, photo }: Recipe): MaterialRow[] {
  const row = (type: string, mode: string, [power, speed, repeat = 1, density]: Setting, plan = 'standard') =>
    Object.entries(WATTS).map(([watts, factor], index) => ({
      ...{ id: Number(`${id}${index}${Object.keys(PROCESSING_TYPE).indexOf(type)}${plan === 'standard' ? 0 : 1}`) },
      deviceMode: MODEL,
      processingMode: { code: mode, name: mode },
      processingType: { code: type, name: type },
      laserPower: { code: watts, name: `${watts}W` },
      planType: { code: plan },
      laserSource: { code: 'blue' },
      ...{ power, repeat, speed: Math.max(1, Math.round(speed * factor)) },
      ...(density && { density: { name: String(density) } }),
    }));
  const modes = [LASER_PLANE, LASER_CYLINDER];
  const card = id === 1001 ? testCard() : {};
  return [
    ...(cut ? row(VECTOR_CUTTING, LASER_PLANE, cut) : []),
    ...modes.flatMap(mode => [
      ...(score ? row(VECTOR_ENGRAVING, mode, score) : []),
      ...(fill
        ? row(FILL_VECTOR_ENGRAVING, mode, fill).map(entry =>
            // The card was made with a laser of 20 W on a flat bed.
            entry.laserPower.code === '20' && mode === LASER_PLANE ? { ...entry, ...card } : entry,
          )
        : []),
      ...(photo ? row(BITMAP_ENGRAVING, mode, photo) : []),
    ]),
  ];
}

/** Common materials, with what our own machines do to them. */
export const builtInMaterials: Material[] = RECIPES.map(recipe => ({
  id: recipe.id,
  name: { en: recipe.name, zh: recipe.chinese },
  images: [`/images/materials/${recipe.picture}.svg`],
  ...{ thickness: recipe.thickness, diameter: null, perimeter: null },
  ...{ isDangerous: Boolean(recipe.burns), isMirror: false, categoryCode: recipe.category },
  ...{ xcode: `LW${recipe.id}`, channel: OFFICIAL_MATERIAL_CHANNEL },
  ...{ updatedAt: UPDATED, matrixUpdatedAt: UPDATED, isPreset: true },
  machineParas: rowsOf(recipe),
}));
