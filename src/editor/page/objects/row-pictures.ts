import { useEditorStore } from '@/project/stores/editor-store';

interface Wish {
  key: string;
  settle(picture: string): void;
}

const LONGEST_WAIT = 300;
const wishes = new Set<Wish>();
let isAwake = false;

function paintNext(): void {
  const [wish] = wishes;
  if (!wish) {
    isAwake = false;
    return;
  }
  wishes.delete(wish);
  void useEditorStore()
    .getThumbnail(wish.key)
    .then(wish.settle)
    .finally(() => requestIdleCallback(paintNext, { timeout: LONGEST_WAIT }));
}

/** Asks for an element's small picture. They are painted one by one, between frames; the answer takes the wish back. */
export function wishForPicture(key: string, settle: (picture: string) => void): () => void {
  const wish = { key, settle };
  wishes.add(wish);
  if (!isAwake) {
    isAwake = true;
    requestIdleCallback(paintNext, { timeout: LONGEST_WAIT });
  }
  return () => wishes.delete(wish);
}
