import { setUpAccountClient } from './environment';

/** The page's shared account client with the services of its environment, as they were when the page loaded. */
export const { client, domain, isProdEnv } = setUpAccountClient();
