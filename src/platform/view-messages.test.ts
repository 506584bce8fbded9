/*
 * Checks the receiver put before each message name. An inherited name such as toString gets an
 * empty one, as routes are looked up in a Map and by own keys.
 */
import { expect, it } from 'vitest';
import { routeViewEvent } from './view-messages';

it.each([
  ['GetUserInfo', 'COMMON_VIEW:GetUserInfo'],
  ['LoginResult', 'PROJECT_VIEW:LoginResult'],
  ['ShowTabContextMenu', 'MAIN_PROCESS:ShowTabContextMenu'],
  ['QuitApp', 'MAIN_PROCESS:QuitApp'],
  ['learning-complete', 'HOME_VIEW:learning-complete'],
  ['OpenEmbedPage', 'COMMON_VIEW:OpenEmbedPage'],
  ['toString', ':toString'],
])('sends %s to %s', (name, target) => expect(routeViewEvent(name)).toBe(target));
