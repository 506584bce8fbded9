import { neighbours } from './neighbours';

/** A job's own screens cover the page. Nothing may come up over them that the job didn't ask for: there are its brakes. */
export const areJobScreensShown = (): boolean => Boolean(neighbours.device.ext?.reactiveData.processing.visible);
