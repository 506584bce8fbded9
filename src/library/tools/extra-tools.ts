import { ExtraApp } from '@/project/stores/extra-app-store';
import type { TextKey } from '@/texts';
import type { IconName } from '@/ui';

export interface ExtraAppPanelEntry {
  title: TextKey;
  icon: IconName;
  /** Keeps the user from working on the drawing while a preview stands in it. */
  showMask?: true;
}

/** What the panel says of each tool. The views come with the features of their areas. */
export const EXTRA_TOOLS: Readonly<Record<Exclude<ExtraApp, ''>, ExtraAppPanelEntry>> = {
  [ExtraApp.QRCode]: { title: 'editor.application_center.code', icon: 'app-code' },
  [ExtraApp.MeasureTool]: { title: 'editor.v1_0.measurement', icon: 'app-measure' },
  [ExtraApp.SmartFillNet]: { title: 'editor.operation.shape_match', icon: 'app-batch-fill' },
  [ExtraApp.LinerCreate]: { title: 'editor.modal.batch_create_liner', icon: 'app-grid-array', showMask: true },
  [ExtraApp.RadialCreate]: { title: 'editor.modal.batch_create_radial', icon: 'app-circular-array', showMask: true },
  [ExtraApp.ParamTest]: {
    title: 'editor.operation.batch_create_material_test',
    icon: 'app-material-test',
    showMask: true,
  },
  [ExtraApp.TangentLine]: { title: 'editor.v1_0.leadin_line', icon: 'app-lead-in' },
  [ExtraApp.SmartComposing]: { title: 'editor.v1_0.smart_nesting', icon: 'app-nesting' },
};
