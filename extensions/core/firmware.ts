import type { Contexts } from '@/devices/extension/contexts';
import { deviceModels } from '@/protocol/device-models';
import { PATHS } from '@/protocol/machine-commands';
import { isNetworkMachine, machineAddress } from './sending';

const MAKER = 'QARRO';
const MAIN_BOARD = { type: 32, subType: 3 };
/** Where an image names its maker and version. */
const HEAD = { offset: 2048, length: 128, version: [9, 32] as const };
const FOLDER = 'firmware';
/** Two machines of one model may get theirs at once. */
const newImage = () => `${FOLDER}/${crypto.randomUUID()}.bin`;

/** What the version in an image for this model looks like. */
const versionPattern = (modelId: string) => {
  const model = deviceModels.find(({ extId }) => extId === modelId);
  return `\\d+\\.${model?.versionId ?? '\\d+'}\\.\\d+`;
};

/** The version that an image brings to this model; nothing when it is for another one, or no firmware at all. */
export function firmwareVersion(image: Uint8Array, modelId: string): string | undefined {
  const head = new TextDecoder('latin1').decode(image.subarray(HEAD.offset, HEAD.offset + HEAD.length));
  if (!head.startsWith(MAKER)) return undefined;
  return new RegExp(versionPattern(modelId)).exec(head.slice(...HEAD.version))?.[0];
}

export interface OfferedFirmware {
  version: string;
  /** What is new, by language. */
  notes?: Record<string, string>;
  url: string;
  md5: string;
}

/** What the service has for this model; nothing when the machine runs it already. */
export async function findFirmware(
  { deviceContext }: Contexts,
  modelId: string,
  installed: string,
): Promise<OfferedFirmware | undefined> {
  const contentId = deviceModels.find(({ extId }) => extId === modelId)?.contentId.replace(/-ext$/, '-firmware');
  const found = contentId ? await deviceContext.checkUpdate(installed, contentId, { delay: 0 }) : null;
  if (!found) return undefined;
  const [content] = found.contents;
  return content && { version: found.latestVersion, notes: found.changeLog, url: content.url, md5: content.md5 };
}

/** Only what the service has announced is ever written into a machine. */
export async function fetchFirmware(
  { deviceContext: { appDataPath, fileHelper } }: Contexts,
  { url, md5 }: OfferedFirmware,
): Promise<Uint8Array> {
  const path = newImage();
  await fileHelper.downloadVerified({ url, md5, path: `${appDataPath}/${path}` });
  try {
    return await fileHelper.read2Buffer(path, false);
  } finally {
    await fileHelper.removeFile(path);
  }
}

/** Writes an image into the machine, which then starts anew. Over a cable the machine needn't be connected. */
export async function installFirmware(
  { deviceContext, appContext }: Contexts,
  connectIdentity: string,
  { image, modelId, onProgress }: { image: Uint8Array; modelId: string; onProgress(fraction: number): void },
): Promise<void> {
  const { fs, fileHelper, appDataPath, uploadGcode, deviceService } = deviceContext;
  const path = newImage();
  await fs.ensureDir(`${appDataPath}/${FOLDER}`);
  await fileHelper.exactWriteFile(path, image);
  try {
    if (isNetworkMachine(connectIdentity)) {
      const answer = await uploadGcode({ url: machineAddress(connectIdentity) + PATHS.firmware, path, onProgress });
      const { code, message } = answer?.data ?? {};
      if (code) throw new Error(message ?? `The machine answers ${code}.`);
      return;
    }
    await deviceService.serial.updateFirmware({
      connectIdentity,
      tabId: appContext.projectId,
      useF0f7: true,
      isMainBoard: true,
      ...MAIN_BOARD,
      versionMatch: versionPattern(modelId),
      firmwarePath: `${appDataPath}/${path}`,
      onUploadProgress: ({ loaded, total }: { loaded: number; total: number }) => onProgress(loaded / total),
    });
  } finally {
    await fileHelper.removeFile(path);
  }
}
