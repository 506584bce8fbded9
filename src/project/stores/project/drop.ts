/*
 * Takes in files that are dropped, chosen in a dialog or given by address, and passes them on by
 * kind. Dropped files are split by name: pictures go to the import store in one call, then project
 * files and packages follow one at a time. A project file opens in this tab in the browser;
 * elsewhere the main view is asked for a new tab, which gets a path instead of the file. Failures
 * are logged or left to the editor to report, so one bad file doesn't stop the rest.
 */
import { partition } from 'lodash-es';
import { GTM_SOURCE } from '@/platform/analytics/sources';
import { fileHelper, isInBrowser, makeFilePath, appDataPath } from '@/platform/bridge';
import { openFileDialog } from '@/platform/files/open-file-dialog';
import { pathOfFile } from '@/platform/files/path-of-file';
import { basename } from '@/platform/files/file-names';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { OpenProjectsManager } from '@/platform/open-projects';
import { postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT, FileType } from '@/protocol/view-events';
import { openProject } from '../../open/open-project';
import { exitCanvasAllEditing } from '../editor/modes-and-selection';
import { useImportStore } from '../import-store';
import { placeNextShape } from '../import/shape-places';
import { useProjectState } from '../project-state';
import { fetchFile } from '../../open/fetch-file';
import { installPackage } from './install-package';

/**
 * Offered to the file dialog only. Dropped files aren't held against this list: what OTHER_FILES
 * doesn't match is treated as a picture.
 */
const IMAGE_EXTENSIONS = ['jpg', 'jpeg', 'gif', 'png', 'bmp', 'svg', 'dxf', 'webp', 'tif', 'tiff'];
/** What isn't placed on the canvas. */
const OTHER_FILES = /\.(ext|kvx|l10n)$|^kvx_cpp_module.*\.node$/;
/**
 * Milliseconds, so one minute. The removal doesn't wait for the other tab, which has to read the
 * copy within this time.
 */
const LOWEST_HANDED_OVER = 60_000;
const SHAPE_PLACE = { isAlignToViewCenter: false, findPlace: placeNextShape };

/**
 * fromShapes changes both the place and the reported source; originSize has an effect only
 * together with it.
 */
interface DropRequest {
  files: File[];
  fromShapes?: boolean;
  originSize?: boolean;
  traceInfo?: unknown;
  checkImageQuality?: boolean;
}

const tellNotOpened = (name: string) =>
  useMessageStore().pushMessage({
    key: crypto.randomUUID(),
    type: 'error',
    contentI18nKey: 'editor.project.file_not_opened',
    contentI18nArgs: { name },
  });

/** Files that come into the project's window. */
export const fileActions = () => {
  // Belongs to one call of fileActions, and is shared by the chooseImage calls made through its
  // result.
  let hasImageDialog = false;

  /** Another tab can't read a file that only this page holds: it gets a copy. */
  async function handOver(file: File): Promise<string> {
    // The random part keeps two files that are handed over at once from overwriting each other.
    const name = `temp/opened_${crypto.randomUUID()}.kvx`;
    await fileHelper.exactWriteFile(name, await file.arrayBuffer());
    setTimeout(() => void fileHelper.removeFile(name), LOWEST_HANDED_OVER);
    return makeFilePath(`${appDataPath}/${name}`);
  }

  async function projectOpen(request: { file?: string | File; type?: FileType; source?: string } = {}): Promise<void> {
    // While the confirm question is open, the request is dropped without a message.
    if (useProjectState().confirmComp.show) return;
    exitCanvasAllEditing();
    let { type = FileType.LOCAL } = request;
    const { source } = request;
    try {
      const opened = await OpenProjectsManager.getInstance().addLocalFile(request.file);
      if (!opened) return;
      if (isInBrowser) {
        await openProject({ source, type, openedFile: opened, projectId: useProjectState().projectID });
        return;
      }
      let { path } = opened;
      if (!path && opened.file instanceof File) {
        const known = await pathOfFile(opened.file);
        path = known ?? (await handOver(opened.file));
        // The copy is reached by address, not by a path on disk, so the type has to change too: a
        // LOCAL request whose file has no known path leaves as LOCAL_URL.
        if (!known) type = FileType.LOCAL_URL;
      }
      // Only path and name travel to the new tab; the File object stays in this page.
      const serializedUrl = JSON.stringify({ path, name: opened.name });
      await postMessageToMain(COMMON_VIEW_EVENT.PrepareAddNewTab, { serializedUrl, source, type });
    } catch (error) {
      // Errors end here, so dragDropFile doesn't see them and the file isn't named twice.
      logger.error('=> project open', error);
      const { file } = request;
      if (file) tellNotOpened(typeof file === 'string' ? basename(file) : file.name);
    }
  }

  async function projectOpenByUrl({ url, name }: { url: string; name: string }): Promise<void> {
    // The download happens before projectOpen is entered, so its failure rejects to the caller
    // instead of showing a message.
    await projectOpen({ file: await fetchFile(url, name), type: FileType.OSS, source: GTM_SOURCE.DB_CLICK });
  }

  async function chooseImage({ source }: { source?: string } = {}): Promise<void> {
    exitCanvasAllEditing();
    if (hasImageDialog) return;
    hasImageDialog = true;
    try {
      // A dialog that fails counts as one that was cancelled.
      const file = await openFileDialog(IMAGE_EXTENSIONS).catch(() => undefined);
      // What can't be read is named by the editor.
      if (file)
        await useImportStore()
          .openImage({ file, source })
          .catch(() => {});
    } finally {
      hasImageDialog = false;
    }
  }

  // ---- drop

  async function dropFile(file: File): Promise<void> {
    if (file.name.endsWith('.kvx')) await projectOpen({ file, type: FileType.LOCAL, source: GTM_SOURCE.DRAG });
    else await installPackage(file);
  }

  /** Several are one step. The editor names those that can't be read. */
  async function dropPictures(files: File[], request: DropRequest): Promise<void> {
    const { fromShapes = false, originSize, traceInfo = {}, checkImageQuality = true } = request;
    // A shape without originSize is fitted to a width of 40; with originSize the spread adds
    // nothing and no fitSize is passed.
    const place = fromShapes
      ? { ...SHAPE_PLACE, parseColor: false, ...(!originSize && { fitSize: { width: 40 } }) }
      : { offsetX: 0, offsetY: 0 };
    const source = fromShapes ? GTM_SOURCE.SHAPE_LIB : GTM_SOURCE.DRAG;
    const requests = files.map(file => ({ file, ...place, source, traceInfo, checkImageQuality }));
    const importing = useImportStore();
    // requests[0] exists because dragDropFile calls this only with at least one picture.
    const opened = requests.length > 1 ? importing.openImageList(requests) : importing.openImage(requests[0]);
    await opened.catch(() => {});
  }

  /** One after another; one that fails is named, and the others are still taken. */
  async function dragDropFile(request: DropRequest): Promise<void> {
    // For a.kvx, b.png and c.l10n, others holds a.kvx and c.l10n, pictures holds b.png. The
    // pictures are finished first.
    const [others, pictures] = partition(request.files, ({ name }) => OTHER_FILES.test(name));
    if (pictures.length) await dropPictures(pictures, request);
    for (const file of others)
      try {
        // Awaited inside the loop, so the install questions of two packages don't appear at the
        // same time.
        await dropFile(file);
      } catch (error) {
        logger.error('=> drop', file.name, error);
        tellNotOpened(file.name);
      }
  }

  return { projectOpen, projectOpenByUrl, chooseImage, dragDropFile };
};
