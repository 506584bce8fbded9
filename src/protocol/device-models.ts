/** A machine model and the extension package that serves it. */
export interface DeviceModel {
  name: string;
  /** The number that the machine's firmware names in its version. */
  versionId: string;
  /** Older extension ids, which projects still name. */
  alias?: string[];
  /** "LASER" when absent. */
  machineType?: 'LASER' | 'PRINT';
  /** In the service's list of packages. */
  workspaceId: string;
  /** Also what a tab shows, with the watts. */
  extId: string;
  /** Under which the service offers the package. */
  contentId: string;
  isDev?: boolean;
}

const model = (
  name: string,
  versionId: string,
  extId: string,
  workspace: string,
  content: string,
  others: Partial<DeviceModel> = { machineType: 'LASER' },
): DeviceModel => ({
  name,
  versionId,
  extId,
  workspaceId: `kvx-ext-${workspace}`,
  contentId: `kvx-${content}`,
  ...others,
});

const laser = (...alias: string[]): Partial<DeviceModel> => ({ machineType: 'LASER', alias });

/** The models known without an installed list. Of several with one number the first counts. */
export const deviceModels: readonly DeviceModel[] = [
  model('Tarsk', '30', 'Tarsk', 'tarsk', 'tarsk-ext'),
  model('Tarsk Velt', '31', 'TarskVelt', 'tarsk-velt', 'tarskvelt-ext'),
  model('Tarsk Velt 2.0', '33', 'TarskVelt 2.0', 'tarsk-velt2', 'tarskvelt2.0-ext', laser('TarskVelt2')),
  model('Halde', '32', 'Halde', 'skarn', 'halde-ext', laser('Skarn')),
  model('Textile Jet', '100', 'KM410', 'km410', 'textilejet-ext', { machineType: 'PRINT' }),
  model('Marlo', '51', 'Marlo', 'marlo', 'marlo-ext'),
  model('Marlo Zenth', '52', 'MarloZenth', 'marlo-zenth', 'marlo-zenth-ext'),
  model('Marlo Zenth', '53', 'KM520', 'marlo-zenth-safe', 'marlo-zenth-ext-2.0'),
  model('Marlo Pyke', '55', 'KM530', 'km530', 'marlo-pyke-ext', {}),
  model('Ferrox CNC Cutter', '70', 'KM610', 'km610', 'km610-ext'),
  model('Calder', '18', 'Calder', 'calder', 'calder-ext'),
  model('Calder Zenth', '41', 'CalderZenth', 'calder-pyke', 'calder-zenth-ext', laser('Calder Zenth')),
  model('Olvan', '15', 'Olvan', 'olvan', 'olvan-ext'),
  model('Quorl', '21', 'Quorl', 'quorl', 'quorl-ext'),
  model('Plax', '22', 'Plax', 'plax', 'plax-ext'),
];

/** The first Tarsk machines count their versions in a way of their own. */
const firstVersions = /[v|V]1\.[0-9]+.[0-9]+ [b|B][0-9]+/;

/** The extension id of the machine that reports this version: its second number is the model's. */
export const parseProductByVersion = (version: unknown, models: readonly DeviceModel[]): string | undefined => {
  if (typeof version !== 'string') return undefined;
  const id = firstVersions.test(version) ? '30' : version.match(/\d+/g)?.[1];
  return models.find(({ versionId }) => versionId === id)?.extId;
};

/** As above for what any computer of the network may claim: the version must look like one. */
export const findDiscoveredModel = (version: unknown, models: readonly DeviceModel[]): DeviceModel | undefined => {
  if (typeof version !== 'string') return undefined;
  const text = version.replace(/\s+/g, ' ').trim();
  if (!firstVersions.test(text) && !/^V?\d{2}\.\d{2,3}\.\d{3}/.test(text)) return undefined;
  const extId = parseProductByVersion(text, models);
  return models.find(one => one.extId === extId);
};
