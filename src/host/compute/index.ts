import { startChildSpan } from '../reporting';
import type { RequestServer } from '../request-server';
import type { ComputationRequest } from './computation-worker';
import { Computations } from './computations';
import { moduleFile, recoverModule, replaceModule } from './module-file';

interface Host {
  ipc: RequestServer;
  shell: { ask(question: { title: string; text: string; answers: string[] }): Promise<number> };
}

/** Computations for pages, each in a process of its own. Gives the function that stops them all. */
export const registerComputations = (app: Host): (() => void) => {
  const computations = new Computations(moduleFile, startChildSpan);
  const confirm = async (path: string) => {
    const title = 'Replace the computation module?';
    const text = `"${path}" will run on this computer with your rights. Go on only if you know where it comes from.`;
    return (await app.shell.ask({ title, text, answers: ['Replace', 'Cancel'] })) === 0;
  };
  app.ipc.injectIPCHandler({
    KVQ_RPC: (context, request: ComputationRequest) => computations.run(request, context),
    KVQ_RPC_KILL: ({ viewId }, keys?: string[]) => computations.kill(keys, viewId),
    KVX_RPC_MOCKUP: (_, { payload }: { payload: Record<string, unknown> }) => computations.mockup(payload),
    SMART_FILL: (_, request: ComputationRequest) => computations.smartFill(request),
    REPLACE_KVQ: (_, path: string) => replaceModule(path, confirm),
    RECOVER_KVQ: () => recoverModule(),
  });
  return () => computations.dispose();
};
