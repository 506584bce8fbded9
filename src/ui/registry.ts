/*
 * Gathers the kit under fixed public names and offers it as a Vue plugin. The frozen registry
 * serves two uses: code looks up entries in it by name, including constants and composables, and
 * the installer registers those that are components in an application. Installing the plugin also
 * switches on the kit's handling of keys, field selection, screen readers and tips. A key of the
 * registry is what others rely on, so it may differ from the export behind it, and one component
 * may stand under two keys.
 */
import type { App } from 'vue';
import * as form from './form';
import { SvgIcon } from './icons';
import * as inputs from './inputs';
import { letFieldsSelect } from './inputs/field-selection';
import { pressOnceWithEnter } from './inputs/held-enter';
import { tellScreenReaders } from './inputs/tell-readers';
import { leaveKeysToInputMethod } from './inputs/input-method';
import { createInstaller } from './install';
import * as layout from './layout';
import * as modal from './modal';
import KvxMessageProvider from './page/message-provider.vue';
import { ActionView, DropdownTooltip, TooltipsGroup } from './toolbar';
import { endTipsWithPress } from './toolbar/end-tips';
import * as widgets from './widgets';

/** Everything that pages and device extensions find by name. */
export const registry = Object.freeze({
  ActionView,
  DropdownTooltip,
  tooltipsGroup: TooltipsGroup,
  SvgIconNew: SvgIcon,
  SvgIcon,

  ButtonGroup: inputs.ButtonGroup,
  CheckBoxGroup: inputs.CheckBoxGroup,
  InputButton: inputs.InputButton,
  InputCheckbox: inputs.InputCheckbox,
  InputDropdown: inputs.InputDropdown,
  InputNumber: inputs.InputNumber,
  InputSelect: inputs.InputSelect,
  InputText: inputs.InputText,
  Popover: inputs.Popover,
  Progress: inputs.Progress,
  RadioGroup: inputs.RadioGroup,
  Slider: inputs.Slider,
  SliderGroup: inputs.SliderGroup,
  Switch: inputs.Switch,
  Tabs: inputs.Tabs,
  Text: inputs.Text,
  Upload: inputs.Upload,

  XForm: form.XForm,
  KvxForm: form.KvxForm,
  KvxSetting: form.KvxSetting,

  KvxModalNew: modal.KvxModalNew,
  KvxModalProvider: modal.KvxModalProvider,
  KvxMessageProvider,
  WidgetDialogConfirm: modal.WidgetDialogConfirm,
  createDiscreteModalApi: modal.createDiscreteModalApi,
  useKvxModal: modal.useKvxModal,
  useKvxDialog: modal.useKvxDialog,
  ModalApiInjectionKey: modal.ModalApiInjectionKey,
  MODAL_TYPE: modal.MODAL_TYPE,
  MODAL_FOOTER_TYPE: modal.MODAL_FOOTER_TYPE,

  WidgetAlert: widgets.WidgetAlert,
  WidgetButton: widgets.WidgetButton,
  WidgetButtonGroup: widgets.WidgetButtonGroup,
  WidgetCheckbox: widgets.WidgetCheckbox,
  WidgetCheckboxGroup: widgets.WidgetCheckboxGroup,
  WidgetDropdown: widgets.WidgetDropdown,
  WidgetInput: widgets.WidgetInput,
  WidgetInputGroup: widgets.WidgetInputGroup,
  WidgetInputNumber: widgets.WidgetInputNumber,
  WidgetPopconfirm: modal.WidgetPopconfirm,
  WidgetPopover: widgets.WidgetPopover,
  WidgetPopoverGroup: widgets.WidgetPopoverGroup,
  WidgetRadioGroup: widgets.WidgetRadioGroup,
  WidgetSelect: widgets.WidgetSelect,
  WidgetSlider: widgets.WidgetSlider,
  WidgetSliderRange: widgets.WidgetSliderRange,
  WidgetSwitch: widgets.WidgetSwitch,
  WidgetTabs: widgets.WidgetTabs,
  WidgetText: widgets.WidgetText,
  widgets: widgets.widgets,

  QarroSelect: layout.QarroSelect,
  XTipsContent: layout.XTipsContent,
  KvxTag: layout.KvxTag,
  ProcessingHeaderLayout: layout.ProcessingHeaderLayout,
  RightSideBarLayout: layout.RightSideBarLayout,
  HEADER_TITLE_ALIGN: modal.HEADER_TITLE_ALIGN,
});

/**
 * Made once for the module, not in each install, because the installer remembers which
 * applications it has served. No prefix is given, so components are registered under the
 * registry's own keys.
 */
const components = createInstaller({ components: registry });

/**
 * Meant for app.use. Components that an application wants to replace have to be registered before
 * it, since names already taken are left as they are.
 */
export const kvxUI = {
  install(app: App): void {
    components.install(app);
    // These calls take no application, so they aren't bound to the one being installed. They run
    // at each install, also for a second application on the same page, and each has to bear being
    // called again.
    leaveKeysToInputMethod();
    pressOnceWithEnter();
    letFieldsSelect();
    tellScreenReaders();
    endTipsWithPress();
  },
};
