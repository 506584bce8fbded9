import type { QCanvas } from '@/canvas/q-canvas/q-canvas';
import type { MachinePlugin } from '@/project/device-extension';
import { neighbours } from '@/project/neighbours';

const NAME = 'TangentLineViewPlugin';

/** What the machine makes beside elements, such as lead lines; nothing where it makes none. */
export const machineViewOf = (canvas: QCanvas): MachinePlugin | undefined => canvas.getPluginByName(NAME);

/** Shows that on a canvas of the wizard, too. */
export function addMachineView(canvas: QCanvas): void {
  const { ext } = neighbours.device;
  const view = ext?.canvasPlugin?.[NAME]?.update({ ext, canvas });
  if (view) canvas.registerPlugin(view);
}

export const removeMachineView = (canvas: QCanvas): void => canvas.unRegisterPluginByName(NAME);
