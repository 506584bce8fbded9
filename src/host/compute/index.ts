/*
 * Connects the requests of pages to the classes that compute: one starts a worker for each
 * request, the other keeps its workers between requests. Both are given the same module file,
 * which two further requests replace or restore.
 */
import { startChildSpan } from '../reporting';
import type { RequestServer } from '../request-server';
import { Computations } from './computations';
import { moduleFile, recoverModule, replaceModule } from './module-file';
import { SmartFills } from './smart-fills';

interface Host {
  ipc: RequestServer;
  shell: { ask(question: { title: string; text: string; answers: string[] }): Promise<number> };
}

/** Computations for pages, each in a process of its own. Gives the function that stops them all. */
export const registerComputations = (app: Host): (() => void) => {
  const computations = new Computations(moduleFile, startChildSpan);
  const smartFills = new SmartFills(moduleFile, startChildSpan);
  const confirm = async (path: string) => {
    const title = 'Replace the computation module?';
    const text = `"${path}" will run on this computer with your rights. Go on only if you know where it comes from.`;
    // 'Replace' stands at position 0 of the answers; any other number counts as a refusal.
    return (await app.shell.ask({ title, text, answers: ['Replace', 'Cancel'] })) === 0;
  };
  app.ipc.injectIPCHandler({
    // The context goes along as the asker, so that the run ends with its page and only its own
    // view can stop it.
    KVQ_RPC: (context, request) => computations.run(request, context),
    KVQ_RPC_KILL: ({ viewId }, keys) => computations.kill(keys, viewId),
    KVX_RPC_MOCKUP: (_, { payload }) => computations.mockup(payload),
    SMART_FILL: (_, request) => smartFills.run(request),
    REPLACE_KVQ: (_, path) => replaceModule(path, confirm),
    RECOVER_KVQ: () => recoverModule(),
  });
  return () => {
    computations.dispose();
    smartFills.dispose();
  };
};
