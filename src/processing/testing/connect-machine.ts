import { QCanvasManager } from '@/project/canvases/registry';
import { neighbours } from '@/project/neighbours';
import { DataSourceManage } from '../parameters/data-source-manage';
import { createMachine } from './scripted-machine';

/** Makes a machine the current one. From then on the elements of the open project have parameters. */
export function connectMachine(tellChange: (canvasId: string) => void = () => {}) {
  const machine = createMachine();
  DataSourceManage.init(machine, QCanvasManager, tellChange);
  const source = DataSourceManage.dataSource!;
  neighbours.device = { ext: machine, dataSource: source as never, currentInstanceId: 'one' };
  return { machine, source };
}
