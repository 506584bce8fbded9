import { LASER_SCOPES } from '@/protocol/element-parameters';
import {
  BITMAP_SCAN_MODE,
  bitmapModes,
  BREAK_POINT_MODE,
  FILL_PLANNING,
  PATH_PLANNING,
  PROCESS_PATH,
  ROTATE_MODE,
  SCAN_DIRECTION,
} from '@/protocol/processing';
import { helpPage } from '@/platform/help-pages';
import type { Values } from '@/project/device-extension';
import type { TextKey } from '@/texts';
import type { FormItemRecord } from '@/ui';

export interface FieldSpec extends FormItemRecord {
  placeholder?: string;
  /** Left out of the summary. */
  hidden?: boolean;
  class?: string;
  multiState?: boolean;
}

const loweredFocus = helpPage('/doc/general/lowered-focus');

type NamedSpec = FieldSpec & { label?: TextKey };

const MM = '(mm)';
const PERCENT = '(%)';

/** Its `step` is for the hand and the arrow keys; `digits` is what a typed number is rounded to. */
const slider = (label: TextKey, min: number, max: number, more: NamedSpec = {}): NamedSpec => ({
  label,
  widget: 'slider',
  inline: true,
  ...more,
  widgetAttrs: { size: 'small', showNumber: true, showInput: true, min, max, step: 1, digits: 0, ...more.widgetAttrs },
});
const laserSlider = (name: keyof typeof LASER_SCOPES, label: TextKey, more?: NamedSpec): NamedSpec =>
  slider(label, LASER_SCOPES[name].min, LASER_SCOPES[name].max, more);
const toggle = (label: TextKey, more: NamedSpec = {}): NamedSpec => ({
  label,
  widget: 'switch',
  inline: true,
  widgetAttrs: { size: 'small' },
  ...more,
});
const select = (label: TextKey, options: { value: unknown; label: TextKey }[], more: NamedSpec = {}): NamedSpec => ({
  label,
  widget: 'select',
  inline: true,
  placeholder: '',
  ...more,
  widgetAttrs: { size: 'small', options, ...more.widgetAttrs },
});
const length = (label: TextKey, max: number, more: NamedSpec = {}): NamedSpec => ({
  label,
  widget: 'unitInput',
  inline: true,
  unitExtra: true,
  ...more,
  widgetAttrs: { size: 'small', min: 0, max, step: 0.1, showButton: false, ...more.widgetAttrs },
});

const hasBreakPoints = ({ enableBreakPoint }: Values) => Boolean(enableBreakPoint);
const isGrey = ({ bitmapMode }: Values) => bitmapMode === 'grayscale';
const burnsDots = (values: Values) => isGrey(values) && values.bitmapEngraveMode === 'dot';
const isOwnPlan = ({ pathPlanning }: Values) => pathPlanning === PATH_PLANNING.CUSTOM;

/** Every parameter that form lists may name by its key alone: how it is called, entered and limited, and when it shows. */
const fields = {
  // ---- of a whole canvas
  mode: { widget: 'mode' },
  material: { label: 'device.material.title', widget: 'material' },
  thickness: length('v2_1.thickness_mm', 200, { widgetAttrs: { allowEmpty: true } }),
  thicknessGroup: { label: 'v2_1.thickness_mm', collapsable: true, defaultCollapseState: false, childs: [] },
  focalLength: length('device.field.focal_length', 200, { widgetAttrs: { allowEmpty: true } }),
  focalLengthGroup: { label: 'device.field.focal_length', collapsable: true, defaultCollapseState: false, childs: [] },
  rotaryAttachmentType: select('device.field.rotary_attachment', [
    { value: ROTATE_MODE.ROLLER, label: 'device.field.roller' },
    { value: ROTATE_MODE.CATCH, label: 'device.field.chuck' },
  ]),
  perimeter: length('v2_1.perimeter', 2000, { widgetAttrs: { allowEmpty: true } }),
  diameter: length('v2_1.diameter', 600, { widgetAttrs: { allowEmpty: true } }),
  lightSourceMode: select('device.field.light_source', [
    { value: 'auto', label: 'device.field.automatic' },
    { value: 'blue', label: 'device.material.planType.blue' },
    { value: 'red', label: 'device.material.planType.red' },
  ]),
  catchMode: { label: 'device.field.workpiece', widget: 'catchMode' },

  // ---- of elements
  processIgnore: toggle('device.modal.ignore'),
  processingType: select('device.field.type', []),
  materialType: { label: 'v2_1.settings', widget: 'materialType', inline: true, suffix: undefined },
  power: laserSlider('power', 'device.common.power', { unitExtra: PERCENT }),
  cutPressure: slider('device.field.cut_pressure', 10, 500, { unitExtra: '(g)', widgetAttrs: { step: 10 } }),
  speed: slider('device.common.speed', 1, 400, { unitExtra: '(mm/s)' }),
  repeat: laserSlider('repeat', 'device.common.pass'),
  density: laserSlider('density', 'device.common.lines_per_cm', { widgetAttrs: { step: 10 } }),
  bitmapMode: select('device.field.bitmap_mode', [...bitmapModes]),
  bitmapScanMode: select('device.field.scan_mode', [
    { value: BITMAP_SCAN_MODE.TO_AND_FRO, label: 'device.field.both_ways' },
    { value: BITMAP_SCAN_MODE.ONE_WAY, label: 'device.field.one_way' },
  ]),
  enableBreakPoint: toggle('device.common.break_point_mode'),
  breakPointSize: length('device.field.break_point_size', LASER_SCOPES.breakPointSize.max, {
    visible: hasBreakPoints,
    widgetAttrs: { min: LASER_SCOPES.breakPointSize.min, allowEmpty: false },
  }),
  breakPointMode: select(
    'device.common.break_point_mode',
    [
      { value: BREAK_POINT_MODE.COUNT, label: 'device.common.break_point_by_count' },
      { value: BREAK_POINT_MODE.DISTANCE, label: 'device.common.break_point_by_distance' },
    ],
    { visible: hasBreakPoints, inputWrapperStyle: { flexGrow: 1, minWidth: '45px', textAlign: 'right' } },
  ),
  breakPointCount: laserSlider('breakPointCount', 'device.common.break_point_count', {
    visible: values => hasBreakPoints(values) && values.breakPointMode === BREAK_POINT_MODE.COUNT,
  }),
  breakPointDistance: laserSlider('breakPointDistance', 'device.common.break_point_distance', {
    unitExtra: MM,
    visible: values => hasBreakPoints(values) && values.breakPointMode === BREAK_POINT_MODE.DISTANCE,
  }),
  breakPointPower: {
    label: 'device.common.break_point_power',
    widget: 'number',
    inline: true,
    unitExtra: PERCENT,
    visible: hasBreakPoints,
    widgetAttrs: {
      size: 'small',
      ...LASER_SCOPES.breakPointPower,
      step: 1,
      digits: 0,
      allowEmpty: false,
      borderLess: true,
    },
    inputWrapperStyle: { width: '64px', textAlign: 'right' },
  },
  bitmapEngraveMode: select(
    'device.field.engrave_mode',
    [
      { value: 'normal', label: 'device.field.lines' },
      { value: 'dot', label: 'device.field.dots' },
    ],
    { visible: isGrey },
  ),
  dotDuration: slider('device.field.dot_duration', 1, 10000, { unitExtra: '(µs)', visible: burnsDots }),
  dpi: slider('device.common.dpi', 1, 1270, {
    labelTips: { title: 'device.common.dpi', contents: ['v2_4.when_dpi_surpasses'] },
  }),
  powerRange: {
    name: 'powerMinMaxRange',
    label: 'device.common.power_range',
    widget: 'sliderRange',
    unitExtra: PERCENT,
    visible: burnsDots,
    widgetAttrs: { size: 'small', range: true, showNumber: true, showText: true, min: 1, max: 100, digits: 0 },
    inputWrapperStyle: { flexWrap: 'wrap' },
  },
  processPath: select('device.field.process_path', [
    { value: PROCESS_PATH.AUTO, label: 'device.field.automatic' },
    { value: PROCESS_PATH.LAYER, label: 'mobile.device.process_path_by_layer' },
  ]),
  frequency: slider('device.common.frequency', 30, 60, {
    unitExtra: '(kHz)',
    visible: ({ processingLightSource }) => processingLightSource === 'red',
    labelTips: { title: 'device.common.frequency', contents: ['v2_4.laser_pulses_emitted'] },
    widgetAttrs: { showButton: false, borderLess: true },
  }),
  cuttingDrop: toggle('device.halde.cutting_drop', {
    labelTips: {
      title: 'device.halde.cutting_drop',
      contents: ['v2_4.laser_s_cutting'],
      ...(loweredFocus && { footer: [{ label: 'device.processing_attrs.know_more', props: { href: loweredFocus } }] }),
    },
  }),
  pathPlanning: select('device.field.path_planning', [
    { value: PATH_PLANNING.AUTO, label: 'device.field.automatic' },
    { value: PATH_PLANNING.CUSTOM, label: 'device.parameter_panel.user_defined' },
  ]),
  fillPath: select(
    'device.field.fill_path',
    [
      { value: FILL_PLANNING.DEFAULT, label: 'device.field.automatic' },
      { value: FILL_PLANNING.GROUP, label: 'device.field.fill_together' },
      { value: FILL_PLANNING.SEPARATE, label: 'device.field.fill_apart' },
      { value: FILL_PLANNING.SMART, label: 'device.field.fill_near' },
    ],
    { visible: isOwnPlan },
  ),
  isProcessByLayer: toggle('mobile.device.process_path_by_layer', { visible: isOwnPlan }),
  segmentedProcessing: toggle('device.field.segmented', { visible: isOwnPlan }),
  greedyTsp: toggle('device.field.short_ways', { visible: isOwnPlan }),
  scanDirection: {
    label: 'device.common.scan_direction',
    widget: 'select',
    placeholder: '',
    inline: true,
    visible: isOwnPlan,
    widgetAttrs: {
      size: 'small',
      borderLess: false,
      defaultValue: SCAN_DIRECTION.TOP_TO_BOTTOM,
      options: [
        { value: SCAN_DIRECTION.TOP_TO_BOTTOM, label: 'device.common.top_to_bottom' },
        { value: SCAN_DIRECTION.BOTTOM_TO_TOP, label: 'device.common.bottom_to_top' },
      ],
    },
    inputWrapperStyle: { width: '180px' },
  },
  enableKerf: toggle('device.field.kerf'),
  kerfDistance: length('device.field.kerf_distance', LASER_SCOPES.kerfDistance.max, {
    visible: ({ enableKerf }) => Boolean(enableKerf),
    widgetAttrs: { min: LASER_SCOPES.kerfDistance.min, step: 0.01, allowEmpty: false },
  }),
  common_edge: toggle('device.field.common_edge'),

  // ---- what extensions fill
  atypicalDropDropdown: { widget: 'atypicalDropDropdown' },
  dropdownButton: { widget: 'dropdownButton' },
  selectInput: { widget: 'selectInput' },
} satisfies Record<string, NamedSpec>;

export type FieldName = keyof typeof fields;

export const builtInFields = Object.fromEntries(
  Object.entries<FieldSpec>(fields).map(([name, spec]) => [name, { name, ...spec }]),
) as Record<FieldName, FieldSpec>;
