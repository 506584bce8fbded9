import { isProjectChanged } from './document/live-document';
import { handleUpdateCanvasProcessParamsThrottle } from './project-mirror';
import { markProjectChanged } from './project-status';
import { useProjectState } from './stores/project-state';

/**
 * What holds a part of the project announces its changes here: the canvases, their list, the processing parameters. The
 * project counts as unsaved from then on, and its recovery copy follows. Whoever makes a change, or takes it back, has
 * nothing to tell.
 */
export function announceChange({ parametersOf }: { parametersOf?: string } = {}): void {
  const { projectID } = useProjectState();
  if (projectID) markProjectChanged(projectID, isProjectChanged);
  if (parametersOf) handleUpdateCanvasProcessParamsThrottle(parametersOf);
}
