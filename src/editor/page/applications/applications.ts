import { useStorage } from '@vueuse/core';
import { ref } from 'vue';
import { EDIT_MODE } from '@/canvas/enums';
import { emptyMeasurement, useToolInfoStore } from '../measuring/tool-info-store';
import { gtmBrennic, gtmDistanceMeasureRuler } from '@/platform/analytics/editor-events';
import { useMessageStore } from '@/platform/message-store';
import { getKVXConfig, type ApplicationFeatures } from '@/platform/services/application-config';
import { hasOnlineServices } from '@/platform/services/service-settings';
import { deviceValues, elementValues } from '@/project/device-values';
import { neighbours } from '@/project/neighbours';
import { useBitmapStore } from '@/project/stores/bitmap-store';
import { useEditorStore } from '@/project/stores/editor-store';
import { useEmbedPageNewStore } from '@/project/stores/embed-page-new-store';
import { ExtraApp } from '@/project/stores/extra-app-store';
import { features } from '@/project/feature';
import { PROCESSING_MODE } from '@/protocol/processing';
import { batchFillState, hasBatchFill, openBatchFill } from './batch-fill';
import { t, type TextKey } from '@/texts';
import type { IconName } from '@/ui/icons';

export interface Application {
  key: string;
  /** The tool's panel; without one `open` shows what there is to see. */
  app?: Exclude<ExtraApp, ''>;
  title: TextKey;
  tips: TextKey;
  /** How it works just now. */
  state?(): TextKey;
  /** A page that tells more. */
  help?: string;
  icon: IconName;
  hidden?(): boolean;
  disabled?(): boolean;
  /** Carries a mark until it has been used once. */
  isNew?(): boolean;
  /** What is missing before the tool can open. */
  lacks?(): TextKey | undefined;
  prepare?(): void;
  /** False: it couldn't open. */
  open?(): unknown;
}

const selected = () => useEditorStore().selected.data;
/** A picture is still being worked on. */
const isBusy = () => {
  const { imageProcessStatusMap } = useBitmapStore();
  return selected().some(({ id }) => Boolean(imageProcessStatusMap[id ?? '']));
};
const lacksSelection = () => (selected().length ? undefined : ('editor.application_center.toast_1' as const));

function lacksForTest(): TextKey | undefined {
  const { ext, dataSource } = neighbours.device;
  if (!ext) return 'editor.application_center.toast_4';
  if (selected().length > 1) return 'editor.application_center.toast_3';
  if (!selected().length) return 'editor.application_center.toast_2';
  const types = dataSource?.getSingleElementProcessingTypes();
  const isUnsuitable =
    elementValues.processingType === 'INK_PRINT' || deviceValues.mode === PROCESSING_MODE.FREE_COMBINATION;
  return isUnsuitable || types?.length === 0 ? 'device.calderpyke.no_support_params' : undefined;
}

const measureMark = useStorage('VISIT_MEASURE_TOOL', 'show', undefined, { writeDefaults: false });

const mapMark = useStorage('VISIT_BRENNIC_TOOL', 'show', undefined, { writeDefaults: false });

/** What the maker has switched off or on; what it doesn't say, or not yet, is there. */
const switches = ref<ApplicationFeatures>({});
export const askForSwitches = async (): Promise<void> => {
  switches.value = hasOnlineServices() ? await getKVXConfig() : {};
};

const all: Application[] = [
  {
    key: 'liner',
    app: ExtraApp.LinerCreate,
    title: 'editor.operation.batch_create_liner',
    tips: 'editor.operation.batch_create_liner_desc',
    icon: 'app-grid-array',
    disabled: isBusy,
    lacks: lacksSelection,
  },
  {
    key: 'radial',
    app: ExtraApp.RadialCreate,
    title: 'editor.operation.batch_create_radial',
    tips: 'editor.operation.batch_create_radial_desc',
    icon: 'app-circular-array',
    disabled: isBusy,
    lacks: lacksSelection,
  },
  {
    key: 'param2',
    app: ExtraApp.ParamTest,
    title: 'editor.operation.batch_create_material_test',
    tips: 'editor.operation.batch_create_material_test_desc',
    icon: 'app-material-test',
    hidden: () => Boolean(neighbours.device.isTjDevice),
    disabled: isBusy,
    lacks: lacksForTest,
  },
  {
    key: 'qrcode',
    app: ExtraApp.QRCode,
    title: 'editor.application_center.code',
    tips: 'editor.mode.qr_code_desc',
    icon: 'app-code',
  },
  {
    key: 'leadInTool',
    app: ExtraApp.TangentLine,
    title: 'editor.v1_0.leadin_line',
    tips: 'editor.v1_0.lead_ins_objects',
    icon: 'app-lead-in',
    hidden: () => neighbours.device.extId !== 'KM610',
  },
  {
    key: 'nesting',
    app: ExtraApp.SmartComposing,
    title: 'editor.v1_0.smart_nesting',
    tips: 'editor.v1_0.algorithms_optimize_material',
    icon: 'app-nesting',
  },
  {
    key: 'extract',
    title: 'editor.operation.shape_match',
    tips: 'editor.operation.shape_match_desc',
    state: batchFillState,
    help: '/doc/general/batch-fill',
    icon: 'app-batch-fill',
    hidden: () => !hasBatchFill(),
    open: openBatchFill,
  },
  {
    key: 'measure',
    app: ExtraApp.MeasureTool,
    title: 'editor.v1_0.measurement',
    tips: 'editor.v1_0.measure_distance_two',
    icon: 'app-measure',
    isNew: () => measureMark.value === 'show',
    prepare() {
      const title = t('editor.v1_0.measurement');
      const data = emptyMeasurement();
      useToolInfoStore().setEditToolInfoPanel({ visible: true, title, icon: 'app-measure', data });
      measureMark.value = 'hiden';
      gtmDistanceMeasureRuler();
    },
  },
  {
    key: 'brennic',
    title: 'editor.v1_0.map_designer',
    tips: 'editor.v1_0.roads_bridges_rivers',
    icon: 'app-map',
    hidden: () => switches.value.showBrennic === false || !useEmbedPageNewStore().mapDesignerUrl(),
    isNew: () => mapMark.value === 'show',
    open() {
      mapMark.value = 'hidden';
      const store = useEmbedPageNewStore();
      // A site that is there already stays where its user left it.
      store.openEmbedPage(store.embedPageUrl || store.mapDesignerUrl());
      gtmBrennic();
    },
  },
];

/** The tools that are there, in their order. */
export const listApplications = (): Application[] =>
  all.filter(({ app, hidden }) => (!app || features.extraApps[app]) && !hidden?.());

/** True when the tool may open; else the user has been told what it needs. */
export function prepareApplication({ disabled, lacks, prepare }: Application): boolean {
  if (disabled?.()) return false;
  const { subOpMode, opMode, exitCanvasAllEditing } = useEditorStore();
  if (subOpMode || opMode === EDIT_MODE.BITMAP_MASK) exitCanvasAllEditing();
  const missing = lacks?.();
  if (missing) useMessageStore().pushMessage({ type: 'info', contentI18nKey: missing });
  else prepare?.();
  return !missing;
}
