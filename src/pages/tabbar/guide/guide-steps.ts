import type { TextKey } from '@/texts';

type Side = 'top' | 'right' | 'bottom' | 'left';
type Align = 'start' | 'center' | 'end';

/** One control that a guide points at. Packages of machine models may bring steps of their own. */
export interface GuideStep {
  /** Selector of the control in the page that has it. */
  element: string;
  /** Selector of the place that stands for it here, when this page has a control of that name itself. */
  alias?: string;
  /** The control lies in the tab bar's own page. */
  common?: boolean;
  descKey: string;
  /** Shown above the text: a file of `images/guide`, or an address of ours. */
  picture?: string;
  popover?: { description?: string; side?: Side; align?: Align; popoverClass?: string };
  /** From the place in its page to the one in the window. */
  offset?: { x: number; y: number };
  /** Pictures of what stands there once a machine is connected. */
  occupancyRender?: string[];
  /** Pressing the control itself ends the tour, as the button beside it does. */
  leadsOn?: boolean;
  class?: string;
}

const own = { x: 0, y: 0 };
/** The other pages lie below the strip of tabs. */
const below = { x: 0, y: 40 };

const step = (
  element: string,
  descKey: TextKey,
  [side, align]: [Side, Align],
  more: Partial<GuideStep> = {},
): GuideStep => ({ element, descKey, offset: below, popover: { side, align }, ...more });

export const HOME_STEPS = [step('#homeHeaderNewProject', 'guide.create_project', ['bottom', 'end'])];

export const PROJECT_STEPS = [
  step('#tabList', 'guide.add_project', ['bottom', 'start'], {
    alias: '#fakeTabListElement',
    common: true,
    offset: own,
    picture: 'new-project.gif',
  }),
  step('#canvasName', 'guide.add_canvas', ['bottom', 'start'], { picture: 'new-canvas.gif' }),
  step('#displayOperationContainer', 'guide.add_elements', ['right', 'start'], { picture: 'insert-element.gif' }),
  step('#layer-object', 'guide.layer_control', ['top', 'start'], { picture: 'layer-operator.gif' }),
  step('#deviceConnectContainer', 'v2_4.device_connecting_device', ['bottom', 'center'], {
    picture: 'connect-device.webp',
    leadsOn: true,
  }),
];

export const DEVICE_STEPS = [
  step('#topMenu', 'v2_1.settings_including_processing', ['bottom', 'center'], {
    picture: 'customized_materials.gif',
  }),
  step('#argumentPanel', 'v2_1.device_set_processing', ['left', 'start'], {
    picture: 'object-attr-panel.gif',
  }),
];

export const BATCH_STEPS = [
  step('#batch-var-editor', 'v2_2.click_continue_editing', ['bottom', 'start'], { class: 'is-framed' }),
];
