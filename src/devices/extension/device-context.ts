import {
  algorithmVersion,
  apiParser,
  appDataPath,
  deviceService,
  fileHelper,
  fs,
  isWindows,
  kvq,
  makeFilePath,
  path,
  sliceImage,
  uploadGcode,
  version,
} from '@/platform/bridge';
import { checkUpdate } from '@/platform/check-update';
import { logger } from '@/platform/logger';
import { postMessageToAllView, postMessageToMain } from '@/platform/view-messages';
import {
  ALL_PROJECT_VIEW_EVENT,
  BROWSER_VIEW_EVENT,
  COMMON_VIEW_EVENT,
  MESSAGE_VIEW_EVENT,
  PROJECT_VIEW_EVENT,
} from '@/protocol/view-events';

/** How packages of machine models reach the host. One for all of them. */
export class DeviceContext {
  private static instance: DeviceContext | undefined;

  static getInstance(): DeviceContext {
    return (this.instance ??= new DeviceContext());
  }

  readonly logger = logger;
  readonly postMessageToMain = postMessageToMain;
  readonly postMessageToAllView = postMessageToAllView;
  readonly projectEventNames = PROJECT_VIEW_EVENT;
  readonly allProjectEventNames = ALL_PROJECT_VIEW_EVENT;
  readonly messageEventNames = MESSAGE_VIEW_EVENT;
  readonly commonEventNames = COMMON_VIEW_EVENT;
  readonly viewEventNames = BROWSER_VIEW_EVENT;
  readonly kvq = kvq;
  readonly algorithmVersion = algorithmVersion;
  readonly appDataPath = appDataPath;
  readonly path = path;
  readonly fs = fs;
  readonly fileHelper = fileHelper;
  readonly makeFilePath = makeFilePath;
  readonly version = version;
  readonly isWindows = isWindows;
  readonly deviceService = deviceService;
  readonly apiParser = apiParser;
  readonly uploadGcode = uploadGcode;
  readonly sliceImage = sliceImage;
  /** Of any package that the service has, such as a machine's firmware. */
  readonly checkUpdate = checkUpdate;
}
