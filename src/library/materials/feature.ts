import { PROJECT_VIEW_EVENT } from '@/protocol/view-events';
import type { Feature } from '@/project/feature';
import type { MaterialSide } from '@/project/neighbours';
import { useMaterialStore } from './material-store';

/** Read when they are asked for: a page has its stores only once it has begun. */
const lazily = <Members extends object>(store: () => Members): Members =>
  new Proxy({} as Members, { get: (_target, name) => Reflect.get(store(), name) as unknown });

/** What projects are made of. */
export const materials: Feature = {
  services: { materials: lazily<MaterialSide>(() => useMaterialStore() as unknown as MaterialSide) },
  messages: {
    [PROJECT_VIEW_EVENT.UpdateLocalMaterial]: () => void useMaterialStore().updateLocalMaterial(),
  },
};
