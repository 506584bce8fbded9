import { defineAsyncComponent } from 'vue';
import type { Feature } from '@/project/feature';
import { lazily } from '@/project/lazily';
import ExtraAppDraggablePanel from './extra-app-draggable-panel.vue';
import { leadLineCommands } from './lead-lines/lead-line-commands';
import { useTangentLineStore } from './lead-lines/tangent-line-store';

/** Tools that work on the drawing itself. */
export const extraTools: Feature = {
  services: { leadLines: lazily(useTangentLineStore) },
  editorParts: { dialogs: [ExtraAppDraggablePanel] },
  editPanels: { Outline: defineAsyncComponent(() => import('./outline-operation.vue')) },
  commands: leadLineCommands,
  extraApps: {
    qrCodeApp: defineAsyncComponent(() => import('./qr-code.vue')),
    linerCreateApp: defineAsyncComponent(() => import('./liner.vue')),
    SmartComposing: defineAsyncComponent(() => import('./nesting/smart-composing.vue')),
    tangentLineApp: defineAsyncComponent(() => import('./lead-lines/tangent-line.vue')),
    radialCreateApp: defineAsyncComponent(() => import('./radial.vue')),
  },
};
