import { useOperationStore } from '../history/operation-store';

/** Back to the first step and forth again, looking after each. */
export async function walkHistory(look: () => Promise<void>): Promise<void> {
  const history = useOperationStore();
  while (history.stackPointer > 0) {
    await history.undo();
    await look();
  }
  while (history.enableRedo) {
    await history.redo();
    await look();
  }
}
