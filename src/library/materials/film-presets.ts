import { OFFICIAL_MATERIAL_CHANNEL, type Material } from '@/protocol/materials';

const PRINTER = 'KM410';

interface Film {
  id: number;
  code: string;
  createdAt: number;
  en: string;
  zh: string;
  picture: string;
  size: { frameWidth: number; frameHeight: number };
}

const FILMS: Film[] = [
  {
    id: 3666,
    code: 'tj-1',
    createdAt: 1736844804,
    en: 'Qarro Selected DTF Film',
    zh: 'Qarro 精选 DTF 膜',
    picture: 'dtf-film',
    size: { frameWidth: 356, frameHeight: 460 },
  },
  {
    id: 3667,
    code: 'tj-2',
    createdAt: 1736844849,
    en: 'A3 DTF Film',
    zh: 'A3 DTF 膜',
    picture: 'dtf-film-a3',
    size: { frameWidth: 267, frameHeight: 420 },
  },
];

const numbers = [
  'thickness',
  'diameter',
  'isPreset',
  'secondCategoryId',
  'isDangerous',
  'length',
  'width',
  'height',
  'weight',
  'productId',
  'processWidth',
  'processHeight',
  'price',
  'channelExtendId',
  'isMirror',
  'originMaterialId',
  'sort',
];
const texts = [
  'saleStatus',
  'helpUrl',
  'secondCategoryName',
  'productDesc',
  'precautions',
  'goodsName',
  'color',
  'designImage',
  'uuid',
  'xcode',
  'saleUrl',
];
const all = <Value>(names: string[], value: Value) => Object.fromEntries(names.map(name => [name, value]));

/** How the garment printer prints on each of its films. */
const machineParas = [
  {
    deviceMode: { id: 196, code: PRINTER, name: PRINTER },
    processingMode: { id: 128, code: 'LASER_PLANE', name: 'LASER_PLANE' },
    processingType: { id: 28, code: 'APPAREL_PRINT', name: 'APPAREL_PRINT' },
    laserPower: { code: '-1', name: '-1' },
    deviceDynamicFields: {
      dpiAndPassNum: '720_1200_8',
      whiteInkLayer: 'fill',
      feathering: 100,
      whiteInkShrink: 0,
      direction: 1,
      colorOfInkVolume: 1,
      whilehithOfInkVolume: 0.75,
      optionalIccFileName: 'default',
      renderingIntent: 'PERCEPTION',
    },
  },
];

/** The films of the garment printer. */
export const filmPresets: Material[] = FILMS.map(({ id, code, createdAt, en, zh, picture, size }) => {
  const name = { en, zh, de: '', fr: '' };
  return {
    ...all(numbers, 0),
    ...all(texts, ''),
    id,
    code,
    createdAt,
    updatedAt: 1739947771,
    name,
    searchWord: name,
    createdBy: 1,
    updatedBy: 1,
    deletedAt: null,
    image: null,
    skus: null,
    specs: null,
    effectImages: null,
    categoryId: 121,
    categoryName: 'Other',
    typeId: 18,
    typeName: 'Raw',
    status: 'new',
    upkeepStatus: 'normal',
    fanGear: 3,
    purifierGear: 2,
    channel: OFFICIAL_MATERIAL_CHANNEL,
    images: [`/images/materials/${picture}.svg`],
    kvxUsed: ['glbModel', 'deviceDynamicFields'],
    glbModel: { modelFile: { md5: '', url: '', name: '' }, colorValue: '' },
    deviceDynamicFields: { [PRINTER]: size },
    machineParas,
  };
});
