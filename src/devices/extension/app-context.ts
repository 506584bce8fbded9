import { canvas } from './for-packages/canvas';
import { job } from './for-packages/job';
import { kit } from './for-packages/kit';
import { machine } from './for-packages/machine';
import { messages } from './for-packages/messages';
import { project } from './for-packages/project';

/** How packages of machine models reach the page. They may use all of it, also those that others have made. */
export type AppContext = typeof kit & typeof project & typeof canvas & typeof job & typeof machine & typeof messages;

export const appContext = {} as AppContext;
// Getters stay what they are: every value is read at the moment of the call.
for (const part of [kit, project, canvas, job, machine, messages])
  Object.defineProperties(appContext, Object.getOwnPropertyDescriptors(part));
