import type { Bounds } from '@/protocol/shell-page';

export const BAR_HEIGHT = 40;
const MESSAGE_WIDTH = 420;
/** The buttons that start and stop a machine lie in the bar below the tab bar, and at the foot of a project's panel. */
const JOB_BAR_HEIGHT = 48;
const PANEL_FOOT_HEIGHT = 106;

export interface Size {
  width: number;
  height: number;
}

/** What a file has kept as a window's size, if it is one: the browser refuses anything else. */
export const toSize = (kept: unknown): Size | undefined => {
  const { width, height } = (kept ?? {}) as Partial<Size>;
  const isSize = [width, height].every(side => Number.isFinite(side) && side! >= 1 && side! < 1e5);
  return isSize ? { width: Math.round(width!), height: Math.round(height!) } : undefined;
};

type Rule = (size: Size & { winWidth: number }) => Bounds;

const whole: Rule = ({ width, height }) => ({ x: 0, y: 0, width, height });
const belowBar: Rule = ({ width, height }) => ({
  x: 0,
  y: BAR_HEIGHT,
  width,
  height: Math.max(0, height - BAR_HEIGHT),
});

const rules: Record<string, Rule> = {
  common: ({ width }) => ({ x: 0, y: 0, width, height: BAR_HEIGHT }),
  common_max: whole,
  common_tip: whole,
  home: belowBar,
  message: ({ width }) => ({ x: 0, y: 0, width, height: 0 }),
  message_size: ({ height, winWidth }) => ({ x: winWidth - MESSAGE_WIDTH, y: 0, width: MESSAGE_WIDTH, height }),
  message_max: whole,
  project: belowBar,
  'embed-page': belowBar,
};

/** Where a view of this name lies, or nothing for names that have no place of their own. */
export const getViewBounds = (name: string, size: Size, winWidth = size.width): Bounds | undefined =>
  Object.hasOwn(rules, name) ? rules[name]({ ...size, winWidth }) : undefined;

/** The tab bar's strip with what hangs below it. */
export const stripWith = ({ x, width }: Bounds): string => {
  const [left, right, strip] = [`${x}px`, `${x + width}px`, `${BAR_HEIGHT}px`];
  const corners = [`0 0`, `100% 0`, `100% ${strip}`, `${right} ${strip}`, `${right} 100%`, `${left} 100%`];
  return `polygon(${[...corners, `${left} ${strip}`, `0 ${strip}`].join()})`;
};

/** Where messages come up by themselves: between the buttons that start and stop a machine. */
export const placeCards = (window: Size, height = 0): Bounds => {
  const room = Math.max(0, window.height - JOB_BAR_HEIGHT - PANEL_FOOT_HEIGHT);
  const strip = getViewBounds('message_size', { ...window, height: Math.min(height, room) })!;
  return { ...strip, y: JOB_BAR_HEIGHT };
};
