import type { Component } from 'vue';
import MaterialSelect from '../material/material-select.vue';
import ModeSelect from '../mode/mode-select.vue';
import ParamSchemeSelect from '../schemes/param-scheme-select.vue';
import SaveParamButton from '../schemes/save-param-button.vue';
import ActionDropdown from './action-dropdown.vue';
import ActionMenuButton from './action-menu-button.vue';
import BrushSelect from './brush-select.vue';
import BrushStyleSelect from './brush-style-select.vue';
import CaretSwitch from './caret-switch.vue';
import CatchModeInput from './catch-mode-input.vue';
import PreviewSelect from './preview-select.vue';
import SelectInput from './select-input.vue';
import UnitText from './unit-text.vue';
import WidgetUnitInput from './widget-unit-input.vue';

/** The widgets that parameter fields name beside the kit's own. */
export const parameterWidgets: Record<string, Component> = {
  mode: ModeSelect,
  material: MaterialSelect,
  materialType: ParamSchemeSelect,
  saveParam: SaveParamButton,
  catchMode: CatchModeInput,
  selectInput: SelectInput,
  dropdownButton: ActionMenuButton,
  atypicalDropDropdown: ActionDropdown,
  unitInput: WidgetUnitInput,
  unitText: UnitText,
  caretSwitch: CaretSwitch,
  brushSelect: BrushSelect,
  brushStyleSelect: BrushStyleSelect,
  previewSelect: PreviewSelect,
};
