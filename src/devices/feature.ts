import { defineAsyncComponent } from 'vue';
import type { Feature } from '@/project/feature';
import { device } from './device-side';
import { deviceMessages } from './messages';
import { mqttMessages } from './messages/mqtt-messages';

const DeviceExtNext = defineAsyncComponent(() => import('./panel/device-ext-next.vue'));

/** Machines: found, connected and switched, with the packages that serve them and their guides. */
export const devices: Feature = {
  services: { device },
  editorParts: {
    rightPanel: DeviceExtNext,
    dialogs: [defineAsyncComponent(() => import('./guide/project-guide-layer.vue'))],
    collapsedRightPanel: defineAsyncComponent(() => import('./panel/collapse-panel.vue')),
  },
  messages: { ...deviceMessages, ...mqttMessages },
};
