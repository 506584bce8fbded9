import type { CanvasDataItem } from '@/canvas/formats/canvas-export';
import type { Contexts } from '@/devices/extension/contexts';

/** As the canvas fills it. */
const drawingOf = ({ path = '', fillRule }: CanvasDataItem) =>
  `<svg xmlns="http://www.w3.org/2000/svg"><path fill-rule="${fillRule === 'evenodd' ? 'evenodd' : 'nonzero'}" d="${path}"/></svg>`;

/** The files of a job. */
export class JobFiles {
  private count = 0;

  constructor(
    private readonly contexts: Contexts,
    /** Below the data folder, with a slash at its end. */
    private readonly folder: string,
  ) {}

  async clear(): Promise<void> {
    const { fs, appDataPath } = this.contexts.deviceContext;
    const root = `${appDataPath}/${this.folder}`;
    await fs.ensureDir(root);
    fs.emptyDirSync(root);
  }

  /** Ids come from opened documents: as a file's name, one might lead elsewhere, or be another one's. */
  private newName(kind: 'drawing' | 'picture', ending: string): string {
    return `${kind}-${++this.count}.${ending}`;
  }

  private async write(name: string, text: string): Promise<void> {
    await this.contexts.deviceContext.fileHelper.exactWriteFile(this.folder + name, text);
  }

  async addDrawing(item: CanvasDataItem): Promise<string> {
    const name = this.newName('drawing', 'svg');
    await this.write(name, drawingOf(item));
    return name;
  }

  async addPicture(pixels: Uint8ClampedArray, size: { width: number; height: number }): Promise<string> {
    const name = this.newName('picture', 'png');
    await this.contexts.deviceContext.fileHelper.writeData(this.folder + name, pixels, size);
    return name;
  }

  async addManifest(manifest: object): Promise<void> {
    await this.write('manifest.json', JSON.stringify(manifest));
  }
}
