import type { GuideManager, GuideStep } from '@/platform/guide';
import { PROCESSING_EVENT } from '@/protocol/processing';

/** Where the package's own files lie, for any page. */
const fileOf = (name: string) => new URL(name, import.meta.url).pathname;

const ACCENT = '#14782a';
/** Steps during which the machine may be at work. */
const JOB = ['PROCESS_START', 'PROCESS_WORKING'];

interface Followed {
  on(event: string, listener: (info: { currentStatus?: string }) => void): void;
  off(event: string, listener: (info: { currentStatus?: string }) => void): void;
  connected: boolean;
}

/** The guide goes on with the machine: to the end of the job, and back when the connection was lost. */
function followMachine() {
  let stop = () => {};
  return {
    keys: JOB,
    handler(manager: GuideManager): void {
      const ext = manager.ext as Followed;
      const follow = ({ currentStatus }: { currentStatus?: string }) => {
        const key = manager.current?.key;
        if (key === 'PROCESS_DISCONNECT' && ext.connected) return void manager.emit('jumpStep', 'PROCESS_BTN');
        if (!JOB.includes(key ?? '')) return;
        if (currentStatus === PROCESSING_EVENT.FINISH_PROCESS) manager.emit('jumpStep', 'PROCESS_FINISH');
        else if (currentStatus === PROCESSING_EVENT.START_PROCESS && key === 'PROCESS_START') manager.emit('next');
        else if (currentStatus === PROCESSING_EVENT.CANCEL_PROCESS) manager.emit('jumpStep', 'PROCESS_CANCEL');
      };
      const lose = () => manager.emit('jumpStep', 'PROCESS_DISCONNECT');
      ext.on('UPDATE_DEVICE_INFO', follow);
      manager.on('disconnect', lose);
      stop = () => ext.off('UPDATE_DEVICE_INFO', follow);
    },
    removeHandler: () => stop(),
  };
}

const intro = (name: string, buttons: object = {}): GuideStep['intro'] => ({
  title: `ext.guide.${name}_title`,
  content: `ext.guide.${name}`,
  footer: buttons,
});
const withNext = { next: { visible: true } };
/** The panel at the right edge, with room for the tip that points at it. */
const BESIDE_PANEL = 300;
const besideSettings = { position: { right: BESIDE_PANEL, top: 80 } };
const besideButtons = { position: { right: BESIDE_PANEL, bottom: 96 } };

/** Leads a newcomer through a first piece: a coaster of plywood. */
export const createGuide = () => ({
  GUIDE_NAME: 'MarloCoaster',
  kvxFile: fileOf('guide/coaster.kvx'),
  guideStyle: { color: '#fff', backgroundColor: ACCENT },
  functionEntranceVisible: { parameterPane: true },
  checkers: [followMachine()],
  welcomeStep: [
    {
      title: 'ext.guide.welcome_title',
      content: 'ext.guide.welcome',
      image: fileOf('guide/coaster.svg'),
      skip: 'ext.guide.later',
      start: 'ext.guide.start',
    },
  ],
  guideStep: [
    {
      key: 'PLACE_MATERIALS',
      guideType: 'global',
      stepMark: true,
      gtmPage: 1,
      intro: { ...intro('place', withNext), image: fileOf('guide/place.svg') },
    },
    {
      key: 'PROCESS_MODE_SELECT',
      stepMark: true,
      gtmPage: 2,
      element: '#objectAttPanel',
      ...besideSettings,
      tooltips: 'ext.guide.settings_tip',
      tooltipsDirection: 'left',
      // A tip beside the button would hide them.
      intro: intro('settings', { next: { visible: true, hideNextTooltips: true } }),
    },
    {
      key: 'PROCESS_BTN',
      stepMark: true,
      gtmPage: 3,
      element: '#process-entrance-btn',
      // "Framing" lies above it: the step before has just told of it, and whoever wants to try it may. The tip points at the
      // middle of the frame, so that has the same room below.
      elementPadding: '42px 0',
      delayHighLight: 300,
      trigger: 'click',
      tooltips: 'ext.guide.process_tip',
      tooltipsDirection: 'left',
      intro: intro('process'),
      ...besideButtons,
    },
    {
      key: 'PROCESS_START',
      delayHighLight: 1500,
      gtmPage: 4,
      element: '#processBtn',
      position: { left: 16, bottom: 96 },
      tooltips: 'ext.guide.begin_tip',
      tooltipsDirection: 'bottom',
      intro: intro('begin'),
    },
    { key: 'PROCESS_WORKING', gtmPage: 5, intro: intro('working'), position: { left: 16, bottom: 96 } },
    {
      key: 'PROCESS_FINISH',
      gtmPage: 6,
      element: '#process-ok',
      trigger: 'click',
      position: { left: 16, bottom: 96 },
      tooltips: 'ext.guide.done_tip',
      tooltipsDirection: 'bottom',
      intro: intro('done'),
    },
  ],
  extraStep: [
    {
      key: 'PROCESS_DISCONNECT',
      element: '#deviceConnect',
      ...besideSettings,
      intro: intro('lost'),
    },
    {
      key: 'PROCESS_CANCEL',
      ...besideButtons,
      intro: intro('cancelled', {
        next: { visible: true, click: async () => ({ type: 'success', jumpStep: 'PROCESS_BTN' }) },
      }),
    },
  ],
  finishStep: [
    {
      doneSrc: fileOf('assets/done.svga'),
      title: 'ext.guide.finish_title',
      content: 'ext.guide.finish',
      // Pictures of other pieces would seem to be buttons.
      caseList: [{ name: 'coaster', imgSrc: fileOf('guide/coaster.svg') }],
    },
  ],
});
