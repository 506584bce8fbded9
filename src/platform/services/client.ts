import { setUpAccountClient } from './environment';
import { getServiceSettings } from './service-settings';

/** The page's shared account client with the services of its environment, as they were when the page loaded. */
export const { client, domain, isProdEnv } = setUpAccountClient();

const { extensionUpdateLog = '', materialRecognitionKey = '' } = getServiceSettings();
/** The address of the notes that tell what updates of device extensions brought. */
export const DEVICE_EXT_UPDATE_LOG = extensionUpdateLog;
/** The application key for uploads of photos whose material is to be recognised. */
export const MATERIAL_RECOGNITION_KEY = materialRecognitionKey;
