import { defineAsyncComponent } from 'vue';
import type { Feature } from '@/project/feature';
import { useStartJob } from './entry/start-job';
import { usePrint } from './entry/use-print';
import { schemeMessages } from './parameters/scheme-messages';
import { useProcessingStore } from './job/processing-store';
import { DataSourceManage } from './parameters/data-source-manage';
import { useDataSource } from './parameters/use-data-source';

const UploadGcodeNew = defineAsyncComponent(() => import('./job/upload-gcode.vue'));

/** From the drawing to a finished piece: parameters, framing, preview and the job itself. */
export const processing: Feature = {
  services: {
    job: {
      DataSourceManage,
      useProcessingStore,
      useDataSource,
      UploadGcodeNew,
      start: useStartJob().start,
      print: usePrint().print,
    },
  },
  editorParts: {
    processButtons: defineAsyncComponent(() => import('./entry/process-buttons.vue')),
    dialogs: [defineAsyncComponent(() => import('./job/processing.vue'))],
  },
  extraApps: { paramTestApp: defineAsyncComponent(() => import('./param-test/param-test.vue')) },
  messages: schemeMessages,
  components: {
    ElementContainer: defineAsyncComponent(() => import('./panel/element-container.vue')),
    DeviceValuesContainer: defineAsyncComponent(() => import('./panel/device-values-container.vue')),
    Setting: defineAsyncComponent(() => import('./framing/setting.vue')),
    WalkBorderTrigger: defineAsyncComponent(() => import('./framing/walk-border-trigger.vue')),
  },
};
