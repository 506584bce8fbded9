import type { Feature } from '@/project/feature';
import FloatingPanel from './floating-panel.vue';

/** Work on pictures. */
export const imaging: Feature = {
  editorParts: { dialogs: [FloatingPanel] },
};
