import { defineAsyncComponent } from 'vue';
import { ALL_VIEW_EVENT, BROWSER_VIEW_EVENT } from '@/protocol/view-events';
import type { Feature } from '@/project/feature';
import { lazily } from '@/project/lazily';
import type { MaterialSide } from '@/project/neighbours';
import { isOwn } from '@/project/own-tab';
import { isOfMaterialSite } from './material-site';
import { useMaterialStore } from './material-store';
import { takeFromSite } from './take-from-site';

/** What projects are made of. */
export const materials: Feature = {
  services: { materials: lazily<MaterialSide>(useMaterialStore) },
  editorParts: { headerEnd: [defineAsyncComponent(() => import('./material-button.vue'))] },
  messages: {
    [ALL_VIEW_EVENT.UpdateLocalMaterial]: () => void useMaterialStore().updateLocalMaterial(),
    [ALL_VIEW_EVENT.UpdateUsingMaterial]: () => useMaterialStore().getUsingMaterialIds(),
    [BROWSER_VIEW_EVENT.BrowserViewActive]: () => useMaterialStore().getUsingMaterialIds(),
    webCommandSelectMaterial: {
      from: ['registered'],
      handle: async (command, event) => {
        if (isOfMaterialSite(event)) await takeFromSite(command.payload);
      },
    },
    // The whole command has come, as from the site itself.
    webCommandSelectMaterialOutSide: async ({ projectId, payload: command }) => {
      if (isOwn(projectId)) await takeFromSite(command.payload);
    },
  },
};
