import { appDataPath, fs, isWindows } from '../bridge';

export type TaskPlatform = 'PC' | 'PHONE' | 'PAD';

const LONGEST_MACHINE = 100;

export interface JobTaskOptions {
  extId?: string;
  snCode?: string;
  platform?: TaskPlatform;
  /** Where a job without an id lies. */
  folder?: string;
}

/** One job sent to a machine: a folder with its G-code, previews and source data. */
export class JobTask {
  id: string;
  private readonly folder: string;
  /** What is being written into its folders, by name. Machines of one page share them, so the next one waits. */
  readonly preparing: Record<string, Promise<void>> = {};

  constructor({ extId = '', snCode = '', platform = 'PC', folder = '' }: JobTaskOptions = {}) {
    this.folder = folder;
    // A machine may say anything of itself, and this is the name of a folder.
    const machine = snCode.replaceAll(/[^\w-]/g, '-').slice(0, LONGEST_MACHINE);
    this.id = extId ? [platform, extId, machine, Date.now()].join('_') : '';
  }

  // Relative to the application data folder.
  readonly gcodeTaskPath = 'task/';
  get taskIdDataPath(): string {
    return this.relative('');
  }
  get gcodeRoot(): string {
    return this.relative('');
  }
  get gcode(): string {
    return this.relative('gcode.txt');
  }
  get preview(): string {
    return this.relative('preview.png');
  }
  get currentTaskPreview(): string {
    return this.relative('currentTaskPreview.png');
  }
  get originalData(): string {
    return this.relative('originalData/');
  }
  get border(): string {
    return this.relative('border.txt');
  }

  get gcodeRootPath(): string {
    return this.absolute('');
  }
  get gcodePath(): string {
    return this.absolute('gcode.txt');
  }
  get gcodePreviewPath(): string {
    return this.absolute('gcode_preview.txt');
  }
  get originalDataPath(): string {
    return this.absolute('originalData');
  }
  get previewPath(): string {
    return this.absolute('preview.png');
  }
  get borderPath(): string {
    return this.absolute('border.txt');
  }
  get currentTaskPreviewPath(): string {
    return this.absolute('currentTaskPreview.png');
  }
  get processingSnapshotPath(): string {
    return this.absolute('processingSnapshot.png');
  }
  get headPath(): string {
    return this.absolute('head.txt');
  }
  get tailPath(): string {
    return this.absolute('tail.txt');
  }
  get manifest(): string {
    return this.absolute(this.id ? 'manifest.json' : 'originalData/manifest.json');
  }
  get borderManifest(): string {
    return this.absolute(this.id ? 'borderManifest.json' : 'originalData/borderManifest.json');
  }

  // Files of garment printers, whose tools want the system's own separators.
  get prnPath(): string {
    return this.native('Tj01.prn');
  }
  get pdPath(): string {
    return this.native('Tj01.pd');
  }
  get preLook(): string {
    return this.native('preLook.png');
  }
  get preLookThumb(): string {
    return this.native('preLook.thumb.png');
  }
  get whiteLayerPath(): string {
    return this.native('whiteLayer.png');
  }
  get prnParamPath(): string {
    return this.native('prn_param.json');
  }
  get adobeIccPath(): string {
    return this.optionalIccPath('AdobeRGB1998.icc');
  }
  get caliPath(): string {
    return this.native('printerCali.json');
  }
  get workDes(): string {
    return this.native('workDes.json');
  }
  optionalIccPath(fileName: string): string {
    return this.native(fileName);
  }

  /** The job's description or, without one, that of its framing. */
  async getManifestData<Manifest = any>(): Promise<Manifest | null> {
    for (const file of [this.manifest, this.borderManifest])
      if (fs.isExists(file)) return (await fs.readJSON(file)) as Manifest;
    return null;
  }

  private relative(name: string): string {
    const folder = this.id || this.folder;
    return `task/${folder && `${folder}/`}${name}`;
  }

  private absolute(name: string): string {
    return `${appDataPath}/${this.relative(name)}`;
  }

  private native(name: string): string {
    const file = this.absolute(name);
    return isWindows ? file.replaceAll('/', '\\') : file;
  }
}
