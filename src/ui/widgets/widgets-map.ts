/*
 * Links the type name of a form item to the Vue component that draws it, and tells how a component
 * reports a change. Names may share a component, as inputNumber, number and unitInput do.
 * Components are compared by identity with the values of the map, so one that is registered here
 * counts as the kit's own and another as foreign.
 */
import type { Component } from 'vue';
import WidgetDialogConfirm from '../modal/widget-dialog-confirm.vue';
import WidgetPopconfirm from '../modal/widget-popconfirm.vue';
import WidgetAlert from './widget-alert.vue';
import WidgetButtonGroup from './widget-button-group.vue';
import WidgetButton from './widget-button.vue';
import WidgetCheckboxGroup from './widget-checkbox-group.vue';
import WidgetCheckbox from './widget-checkbox.vue';
import WidgetDropdown from './widget-dropdown.vue';
import WidgetInputGroup from './widget-input-group.vue';
import WidgetInputNumber from './widget-input-number.vue';
import WidgetInput from './widget-input.vue';
import WidgetPopoverGroup from './widget-popover-group.vue';
import WidgetPopover from './widget-popover.vue';
import WidgetPreviewSelect from './widget-preview-select.vue';
import WidgetRadioGroup from './widget-radio-group.vue';
import WidgetSelect from './widget-select.vue';
import WidgetSliderRange from './widget-slider-range.vue';
import WidgetSlider from './widget-slider.vue';
import WidgetSwitch from './widget-switch.vue';
import WidgetTabs from './widget-tabs.vue';
import WidgetText from './widget-text.vue';

/** The widget types that form items name. */
export const widgets: Record<string, Component> = {
  alert: WidgetAlert,
  button: WidgetButton,
  buttonGroup: WidgetButtonGroup,
  checkbox: WidgetCheckbox,
  checkboxGroup: WidgetCheckboxGroup,
  dialogConfirm: WidgetDialogConfirm,
  dropdown: WidgetDropdown,
  input: WidgetInput,
  inputGroup: WidgetInputGroup,
  inputNumber: WidgetInputNumber,
  number: WidgetInputNumber,
  popconfirm: WidgetPopconfirm,
  popover: WidgetPopover,
  // It holds a form, which needs this map: looked up once both are there.
  get popoverGroup() {
    // The comparison in waysToReport reads all values of the map and so runs this getter too: it
    // may be called only once the modules that import each other have loaded.
    return WidgetPopoverGroup;
  },
  previewSelect: WidgetPreviewSelect,
  radioGroup: WidgetRadioGroup,
  select: WidgetSelect,
  slider: WidgetSlider,
  sliderRange: WidgetSliderRange,
  switch: WidgetSwitch,
  tabs: WidgetTabs,
  text: WidgetText,
  unitInput: WidgetInputNumber,
};

/**
 * Own widgets that report by event instead. An own widget that is missing here is taken to call
 * its handler.
 */
const WITHOUT_HANDLER: Component[] = [WidgetAlert, WidgetTabs, WidgetText];

/** How a widget tells a form of a change: the kit's own in one way, a foreign one perhaps in either. */
export function waysToReport(widget: Component): { handler: boolean; event: boolean } {
  const isOwn = Object.values(widgets).includes(widget);
  const handler = !WITHOUT_HANDLER.includes(widget);
  // WidgetInput gives handler without event, WidgetAlert gives event without handler, and a
  // foreign component gives both.
  return { handler, event: !isOwn || !handler };
}
