import { setUpAccountClient } from './environment';
import { getServiceSettings } from './service-settings';

/** The page's shared account client with the services of its environment, as they were when the page loaded. */
export const { client, domain, isProdEnv } = setUpAccountClient();

const { materialRecognitionKey = '' } = getServiceSettings();
/** The application key for uploads of photos whose material is to be recognised. */
export const MATERIAL_RECOGNITION_KEY = materialRecognitionKey;
