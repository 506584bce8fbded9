import { OFFICIAL_MATERIAL_CHANNEL, type Material, type MaterialRow } from '@/protocol/materials';
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import { RECIPES, type Recipe, type Setting } from './material-recipes';

const MODEL = { id: 51, code: 'Marlo', name: 'Marlo' };
const CUTTER = { id: 70, code: 'KM610', name: 'KM610' };
const CUTTER_WATTS = '1200';
/** A stronger laser does the same in less time. */
const WATTS = { 10: 0.5, 20: 1, 40: 1.8 };
/** Later than before whenever a recipe changes, or stored lists keep the old one. */
const UPDATED = 1_798_848_000;

const { VECTOR_CUTTING, VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, BITMAP_ENGRAVING } = PROCESSING_TYPE;
const { LASER_PLANE, LASER_CYLINDER } = PROCESSING_MODE;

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
      minPower: 20,
      maxPower: 90,
      minSpeed: 80,
      maxSpeed: 400,
      row: speeds.length,
      col: powers.length,
      rowSpacing: step - side,
      colSpacing: step - side,
      xOffset: left,
      yOffset: top,
      elementWidth: side,
      elementHeight: side,
      frontImg: image,
      reverseImg: '',
      matrixPoint: [],
    },
  };
}

/** The cutter has one laser and one way to work. */
const metalRows = ({ id, cutMetal, markMetal }: Recipe): MaterialRow[] =>
  [
    { type: VECTOR_CUTTING, setting: cutMetal },
    { type: VECTOR_ENGRAVING, setting: markMetal },
  ].flatMap(({ type, setting }, index) => {
    if (!setting) return [];
    const [power, speed, repeat = 1] = setting;
    return {
      id: Number(`${id}9${index}`),
      deviceMode: CUTTER,
      planType: { code: 'standard' },
      power,
      speed,
      repeat,
      processingMode: { code: LASER_PLANE, name: LASER_PLANE },
      processingType: { code: type, name: type },
      laserPower: { code: CUTTER_WATTS, name: `${CUTTER_WATTS}W` },
    };
  });

function rowsOf({ id, cut, score, fill, photo }: Recipe): MaterialRow[] {
  const row = (type: string, mode: string, [power, speed, repeat = 1, density]: Setting, plan = 'standard') =>
    Object.entries(WATTS).map(([watts, factor], index) => ({
      id: Number(`${id}${index}${Object.keys(PROCESSING_TYPE).indexOf(type)}${plan === 'standard' ? 0 : 1}`),
      deviceMode: MODEL,
      processingMode: { code: mode, name: mode },
      processingType: { code: type, name: type },
      laserPower: { code: watts, name: `${watts}W` },
      planType: { code: plan },
      laserSource: { code: 'blue' },
      power,
      repeat,
      speed: Math.max(1, Math.round(speed * factor)),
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
  thickness: recipe.thickness,
  diameter: null,
  perimeter: null,
  isDangerous: Boolean(recipe.burns),
  isMirror: false,
  turnsLight: Boolean(recipe.turnsLight),
  categoryCode: recipe.category,
  xcode: `LW${recipe.id}`,
  channel: OFFICIAL_MATERIAL_CHANNEL,
  updatedAt: UPDATED,
  matrixUpdatedAt: UPDATED,
  isPreset: true,
  machineParas: [...rowsOf(recipe), ...metalRows(recipe)],
}));
