import { defineAsyncComponent } from 'vue';
import { ExtraApp } from '@/project/stores/extra-app-store';
import { LeftPanel } from '@/project/stores/left-panel-store';
import type { Feature } from '@/project/feature';
import { lazily } from '@/project/lazily';
import type { ColourSide } from '@/project/neighbours';
import { hasOnlineServices } from '@/platform/services/service-settings';
import ColorCollector from './page/colours/color-collector.vue';
import { useColorCollectorStore } from './page/colours/color-collector-store';
import LayerList from './page/layers/layer-list.vue';
import { FillStyle, LineStyle } from './page/paint';
import MockupColorPick from './page/paint/mockup-color-pick.vue';
import { reliefCommands } from './page/relief/relief-commands';
import TextAttrs from './page/text/text-attrs.vue';
import TextWeld from './page/text/text-weld.vue';

/** Panels of the editor itself: beside the drawing, above, below and floating over it. */
export const editor: Feature = {
  services: { colours: lazily<ColourSide>(useColorCollectorStore) },
  editorParts: {
    leftPanels: {
      [LeftPanel.DisplayObjectList]: defineAsyncComponent(() => import('./page/layers/layer-objects.vue')),
      [LeftPanel.ExternalAppList]: defineAsyncComponent(() => import('./page/applications/extra-app-list.vue')),
      ...(hasOnlineServices() && {
        [LeftPanel.TemplateList]: defineAsyncComponent(() => import('./page/templates/template-panel.vue')),
      }),
    },
    // Machines have either layers or colours.
    bottomBar: [LayerList, ColorCollector],
    dialogs: [
      defineAsyncComponent(() => import('./page/relief/relief-preview.vue')),
      defineAsyncComponent(() => import('./page/applications/embed-page-new.vue')),
    ],
  },
  sections: { text: { component: TextAttrs }, textWeld: { component: TextWeld } },
  extraApps: {
    [ExtraApp.MeasureTool]: defineAsyncComponent(() => import('./page/measuring/edit-tool-info-panel.vue')),
  },
  commands: reliefCommands,
  editPanels: {
    FillStyle,
    LineStyle,
    MockupColorPick,
    Styles: defineAsyncComponent(() => import('./page/paint/presets/styles.vue')),
    BatchColorSetting: defineAsyncComponent(() => import('./page/colours/batch-color-setting.vue')),
  },
};
