import {
  ALL_PROJECT_VIEW_EVENT,
  algorithmVersion,
  apiParser,
  appDataPath,
  BROWSER_VIEW_EVENT,
  COMMON_VIEW_EVENT,
  deviceService,
  fileHelper,
  fs,
  isWindows,
  kvq,
  logger,
  MESSAGE_VIEW_EVENT,
  path,
  postMessageToAllView,
  postMessageToMain,
  PROJECT_VIEW_EVENT,
  sliceImage,
  uploadGcode,
  version,
} from '@/platform';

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
  readonly version = version;
  readonly isWindows = isWindows;
  readonly deviceService = deviceService;
  readonly apiParser = apiParser;
  readonly uploadGcode = uploadGcode;
  readonly sliceImage = sliceImage;
}
