import { defineAsyncComponent } from 'vue';
import type { Feature } from '@/project/feature';
import { lazily } from '@/project/lazily';
import ExtraToolsPanel from './extra-tools-panel.vue';
import { leadLineCommands } from './lead-lines/lead-line-commands';
import { useTangentLineStore } from './lead-lines/lead-line-store';

/** Tools that work on the drawing itself. */
export const extraTools: Feature = {
  services: { leadLines: lazily(useTangentLineStore) },
  editorParts: { dialogs: [ExtraToolsPanel] },
  editPanels: { Outline: defineAsyncComponent(() => import('./outline-operation.vue')) },
  commands: leadLineCommands,
  extraApps: {
    qrCodeApp: defineAsyncComponent(() => import('./code-generator.vue')),
    linerCreateApp: defineAsyncComponent(() => import('./grid-array.vue')),
    SmartComposing: defineAsyncComponent(() => import('./nesting/smart-nesting.vue')),
    tangentLineApp: defineAsyncComponent(() => import('./lead-lines/lead-line-tool.vue')),
    radialCreateApp: defineAsyncComponent(() => import('./circular-array.vue')),
  },
};
