import type { Contexts } from '@/devices/extension/contexts';
import { PATHS } from '@/protocol/machine-commands';
import type { MachineConnection } from './connection';
import { isNetworkMachine, machineAddress } from './sending';

/** Below the data folder. */
const FOLDER = 'camera';
/** Longer than anybody works on one canvas, in milliseconds. */
const KEPT = 7 * 24 * 60 * 60 * 1000;
/** The application closes the notice of this name as soon as it knows the material, or gives up. */
const NOTICE = 'material_identity_loading_key';

export const NEEDS_NETWORK = 'ext.camera.needs_network';

/** The text that tells why the camera gave nothing. */
export const whyNoPicture = ({ message }: Error): string =>
  message.startsWith('ext.') ? message : 'ext.camera.failed';

const loadImage = async (address: string): Promise<HTMLImageElement> => {
  const image = new Image();
  image.crossOrigin = 'anonymous';
  image.src = address;
  await image.decode();
  return image;
};

/** The camera in the lid of a machine: its picture lies below the drawing, and tells what is on the bed. */
export class Camera {
  /** The full path of the last picture. */
  photo = '';
  private latest?: { img: HTMLImageElement; url: string };
  /** Which of them a canvas shows. */
  private readonly shown = new WeakMap<object, HTMLImageElement>();

  constructor(
    private readonly contexts: Contexts,
    private readonly machine: () => MachineConnection,
  ) {}

  /** Pictures are too large for the cable of commands. */
  private async address(): Promise<string | undefined> {
    const machine = this.machine();
    const { connectIdentity } = machine.handle;
    const ip = isNetworkMachine(connectIdentity) ? connectIdentity : await machine.ask('address').catch(() => '');
    return isNetworkMachine(ip) && ip !== '0.0.0.0' ? machineAddress(ip) : undefined;
  }

  /** Tabs that were closed have left theirs. */
  private async forgetOldPhotos(): Promise<void> {
    const { fileHelper, appDataPath } = this.contexts.deviceContext;
    const old = fileHelper
      .getCacheFiles(FOLDER)
      .filter((name: string) => Date.now() - Number.parseInt(name, 10) > KEPT);
    await Promise.all(old.map((name: string) => fileHelper.remove(`${appDataPath}/${FOLDER}/${name}`)));
  }

  /** Gives the full path of the new picture. */
  async takePhoto(): Promise<string> {
    const { fs, fileHelper, appDataPath } = this.contexts.deviceContext;
    const address = await this.address();
    if (!address) throw new Error(NEEDS_NETWORK);
    const folder = `${appDataPath}/${FOLDER}`;
    await fs.ensureDir(folder);
    if (!this.photo) await this.forgetOldPhotos();
    // A name of its own: a page doesn't load the same address twice, and another tab may look at the last one.
    const path = `${folder}/${Date.now()}-${crypto.randomUUID()}.jpg`;
    await fileHelper.download(address + PATHS.photo, path);
    const last = this.photo;
    this.photo = path;
    if (last) await fileHelper.remove(last);
    return path;
  }

  /** Shows the bed below the drawing. */
  async refreshBackground(instanceId: string): Promise<void> {
    const { appContext, deviceContext } = this.contexts;
    // Another canvas may be shown by the time the picture is there.
    const { canvasId } = appContext;
    const path = await this.takePhoto();
    const url = deviceContext.makeFilePath(path);
    this.latest = { img: await loadImage(url), url };
    this.show(true, instanceId, canvasId);
    this.bringUpToDate(instanceId);
  }

  private show(isForced: boolean, instanceId: string, canvasId: string): void {
    const { appContext } = this.contexts;
    const { canvas } = appContext.editorStore;
    if (canvas && canvasId === appContext.canvasId) this.shown.set(canvas, this.latest!.img);
    appContext.updateBackImg(this.latest!, isForced, instanceId, canvasId);
  }

  /**
   * There is one bed. On a canvas that still showed it as it was earlier, a design would be laid on what isn't there any
   * more.
   */
  bringUpToDate(instanceId: string): void {
    const { appContext } = this.contexts;
    const { canvas } = appContext.editorStore;
    if (!this.latest || !canvas?.viewport.backgroundSprite || this.shown.get(canvas) === this.latest.img) return;
    const isVisible = canvas.backgroundVisible();
    this.show(false, instanceId, appContext.canvasId);
    if (!isVisible) appContext.updateBackVisible(false);
  }

  /** A file with what is left of the sheet on the bed, as the drawing shows it unless a new picture is wanted. */
  async findFreeRegions(instanceId: string, isNew: boolean, size: { width: number; height: number }): Promise<string> {
    const { appContext, deviceContext } = this.contexts;
    // Nobody would see what parts are laid on by one that has gone from the drawing since.
    if (isNew || !this.photo || !appContext.backGroundInfo.hasBackground) await this.refreshBackground(instanceId);
    const { fs, kvq, appDataPath } = deviceContext;
    // Another project may have its own sheet looked at now. Like its picture, the file goes after a while.
    const savepath = `${FOLDER}/${this.photo.split('/').at(-1)}.json`;
    await fs.ensureDir(`${appDataPath}/${FOLDER}`);
    const paths = [
      { attributeName: 'imgpath', value: this.photo, isAbsolutePath: true },
      { attributeName: 'savepath', value: savepath },
    ];
    const answer = await kvq.kvqHandle('findFreeRegions', { paths, size });
    if (answer?.code !== 0) throw new Error('ext.camera.no_room');
    return `${appDataPath}/${savepath}`;
  }

  /** Finds out what lies on the bed, as the last picture shows it. */
  async identifyMaterial(): Promise<void> {
    const { appContext } = this.contexts;
    appContext.showMessage({
      key: NOTICE,
      type: 'loading',
      contentI18nKey: 'v2_7.switch_materials_processing',
      options: { duration: 0 },
    });
    try {
      await appContext.identityMaterial(this.photo);
    } finally {
      appContext.destroyMessage(NOTICE, true);
    }
  }
}
