import { HOST_PATHS } from '@/protocol/shell';
import { config, isInnerPage } from './config';
import { guardPage } from './page-guards';
import { installPageStorage } from './page-storage';

export {
  invoke,
  invokeAny,
  off,
  on,
  post,
  sendPicture,
  sendSync,
  type HostEvent,
  type HostListener,
} from './connection';

/** Folders, version and platform of the host. */
export const environment = config.environment;

/** An address from which this page may load a local file, as long as it lies in a folder that the host serves. */
export const localFileUrl = (path: string): string =>
  HOST_PATHS.file + path.replaceAll('\\', '/').split('/').map(encodeURIComponent).join('/');

installPageStorage();
guardPage();

// To its own code a view is a top-level page: what it posts to its parent, it posts to itself.
if (!isInnerPage) window.parent = window;
