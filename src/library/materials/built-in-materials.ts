import { OFFICIAL_MATERIAL_CHANNEL, type Material, type MaterialRow } from '@/protocol/materials';
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import { RECIPES, type Recipe, type Setting } from './material-recipes';

const MODEL = { id: 51, code: 'Marlo', name: 'Marlo' };
const CUTTER = { id: 70, code: 'KM610', name: 'KM610' };
const CUTTER_WATTS = '1200';
/** A stronger laser does the same in less time. */
const WATTS = { 10: 0.5, 20: 1, 40: 1.8 };
/** Later than before whenever a recipe changes, or stored lists keep the old one. */
const UPDATED = 1_798_900_000;

const { VECTOR_CUTTING, VECTOR_ENGRAVING, FILL_VECTOR_ENGRAVING, BITMAP_ENGRAVING, RELIEF } = PROCESSING_TYPE;
const { LASER_PLANE, BATCH_PROCESS_VARIABLES, LASER_CONVEYOR_FEEDER, LASER_CYLINDER, CURVE_PROCESS } = PROCESSING_MODE;
const { SCREEN_PRINT, RELIEF_PROCESS } = PROCESSING_MODE;
const WAYS = {
  cut: VECTOR_CUTTING,
  score: VECTOR_ENGRAVING,
  fill: FILL_VECTOR_ENGRAVING,
  photo: BITMAP_ENGRAVING,
};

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

/** What can be done where. In all of these modes the head burns as it does on a flat sheet. */
const LIKE_FLAT: [mode: string, ways: (keyof typeof WAYS)[]][] = [
  [LASER_PLANE, ['cut', 'score', 'fill', 'photo']],
  [BATCH_PROCESS_VARIABLES, ['cut', 'score', 'fill', 'photo']],
  [LASER_CONVEYOR_FEEDER, ['cut', 'score', 'fill', 'photo']],
  [LASER_CYLINDER, ['score', 'fill', 'photo']],
  [CURVE_PROCESS, ['score', 'fill', 'photo']],
];

function rowsOf({ id, ...recipe }: Recipe): MaterialRow[] {
  /** Without a setting it can be worked like that, but nobody has tried how: the row recommends nothing. */
  const row = (type: string, mode: string, setting?: Setting): MaterialRow[] =>
    Object.entries(WATTS).map(([watts, factor], index) => {
      const [power, speed = 0, repeat = 1, density] = setting ?? [];
      return {
        id: Number(`${id}${index}${Object.keys(PROCESSING_TYPE).indexOf(type)}0`),
        deviceMode: MODEL,
        processingMode: { code: mode, name: mode },
        processingType: { code: type, name: type },
        laserPower: { code: watts, name: `${watts}W` },
        planType: { code: 'standard' },
        laserSource: { code: 'blue' },
        ...(power && { power, repeat, speed: Math.max(1, Math.round(speed * factor)) }),
        ...(density && { density: { name: String(density) } }),
        // The card was made with a laser of 20 W on a flat bed.
        ...(id === 1001 && type === FILL_VECTOR_ENGRAVING && watts === '20' && mode === LASER_PLANE && testCard()),
      };
    });

  const likeFlat = LIKE_FLAT.flatMap(([mode, ways]) =>
    ways.flatMap(way => {
      const setting = recipe[way];
      if (!setting) return [];
      // The conveyor goes but once, and nobody knows how slowly it would have to.
      const isKnown = mode !== LASER_CONVEYOR_FEEDER || (setting[2] ?? 1) === 1;
      return row(WAYS[way], mode, isKnown ? setting : undefined);
    }),
  );
  const { cut, fill, photo } = recipe;
  return [
    ...likeFlat,
    ...(fill ? row(FILL_VECTOR_ENGRAVING, SCREEN_PRINT) : []),
    ...(photo ? row(BITMAP_ENGRAVING, SCREEN_PRINT) : []),
    // A relief is carved into what the laser takes away, not into what it only marks.
    ...(cut ? row(RELIEF, RELIEF_PROCESS) : []),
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
