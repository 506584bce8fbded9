/*
 * Keeps the list of a guide's steps and the position in it, and turns clicks on the page into
 * events. Each move drops the old click listener, changes the index, runs the step's hook and, for
 * a click step, looks for its control and listens there. A click passes a lock and the step's
 * checker; its verdict becomes an event, and a listener outside must call back into the manager to
 * move on. The lock and the stop function belong to the current step and are reset with every
 * move.
 */
import EventEmitter from 'eventemitter3';
import { merge } from 'lodash-es';
import { delay } from '../async';
import { logger } from '../logger';
import type { GuideConfig, GuideStep, GuideVerdict } from './guide-step';

export interface GuideManagerOptions {
  config: GuideConfig;
  /** The device extension that supplies the guide. */
  ext?: any;
  canvas?: any;
  /** The store that shows the guide. */
  storeContext?: any;
}

/**
 * Builds a new object per call, because `merge` writes into nested parts; a shared one would carry
 * one step's changes into the others.
 */
const createDefaults = (): GuideStep => ({
  delayHighLight: 300,
  guideHighLight: true,
  nextTooltipsLabel: 'projectGuide.vesk.click_continue',
  intro: {
    icon: 'plugin-plugin_case_study',
    footer: {
      prev: { label: 'projectGuide.common.previous', visible: false },
      next: { label: 'projectGuide.common.next', visible: false, attrs: { type: 'primary' } },
    },
  },
});

/**
 * Later arguments of `merge` win, so a step's own values beat the defaults, while `lastSmallStep`
 * and `extra` are set over them. Main steps come first and extra ones behind them; `isLast` relies
 * on that order.
 */
const prepare = ({ guideStep, extraStep = [] }: GuideConfig): GuideStep[] => [
  ...guideStep.map((step, index) => {
    const own = step.stepMark && step.delayHighLight === undefined ? { delayHighLight: 1500 } : {};
    const place = guideStep[index + 1]?.stepMark ? { lastSmallStep: true } : {};
    return merge(createDefaults(), own, step, place);
  }),
  ...extraStep.map(step => merge(createDefaults(), step, { extra: true })),
];

const LOOK_UPS = 10;

/**
 * Leads through the steps of a device's guide. It moves only when told: clicks and checks send events
 * ("next", "jumpStep", "nextClickShow", "notify", "end"), and the guide's store answers them.
 */
export class GuideManager extends EventEmitter {
  readonly config: GuideConfig;
  readonly ext: any;
  readonly canvas: any;
  readonly storeContext: any;
  steps: GuideStep[];
  private index = 0;
  private isClickLocked = false;
  /**
   * Does nothing until `listen` puts a real clean-up in its place, so it can be called at any
   * time.
   */
  private stopListening = () => {};

  constructor({ config, ext, canvas, storeContext }: GuideManagerOptions) {
    super();
    this.config = config;
    this.ext = ext;
    this.canvas = canvas;
    this.storeContext = storeContext;
    this.steps = prepare(config);
    // Runs when the steps are ready but before the first hook and "start", so a checker that
    // subscribes here hears that event.
    for (const { handler, keys } of config.checkers ?? []) handler(this, keys);
    this.restart();
  }

  get current(): GuideStep | undefined {
    // Undefined once `prev` has emptied the list.
    return this.steps[this.index];
  }

  get currentIndex(): number {
    return this.index;
  }

  get isFirst(): boolean {
    return this.index === 0;
  }

  get isLast(): boolean {
    // With three main steps and one extra, index 2 is the last.
    return this.index === this.steps.filter(step => !step.extra).length - 1;
  }

  /** Numbered steps up to and with the current one. */
  get currentStep(): number {
    return this.steps.slice(0, this.index + 1).filter(step => step.stepMark).length;
  }

  get stepCount(): number {
    return this.steps.filter(step => step.stepMark).length;
  }

  restart(): void {
    this.stopListening();
    this.index = 0;
    this.isClickLocked = false;
    this.current?.execute?.(this);
    this.emit('start');
  }

  next(): void {
    // The last main step ends the guide instead of running on into the extra ones. From the last
    // extra step nothing happens.
    if (this.isLast) this.end('success');
    else if (this.index + 1 < this.steps.length) this.moveTo(this.index + 1);
  }

  prev(): void {
    if (this.index > 0) {
      this.moveTo(this.index - 1);
      // Sent after the move, so listeners already see the earlier step.
      this.emit('prev');
      return;
    }
    this.stopListening();
    // Going back from the first step closes the guide: with no steps left, `current` is undefined
    // and later calls find nothing to act on.
    this.steps = [];
    this.emit('destroy');
  }

  jumpStep(key: string): void {
    // The first step with the key wins; an unknown key leaves the guide where it is.
    const index = this.steps.findIndex(step => step.key === key);
    if (index >= 0) this.moveTo(index);
  }

  end(type: string, info?: unknown): void {
    this.stopListening();
    this.emit('end', type, info);
    for (const { removeHandler } of this.config.checkers ?? []) removeHandler?.();
  }

  updateStep(step: Partial<GuideStep>, index: number): void {
    // Changes the step in place; `merge` skips undefined values, so they can't clear a field.
    if (this.steps[index]) merge(this.steps[index], step);
  }

  /** Lets the user confirm a finished step with the Next button. */
  nextClickShow(): void {
    if (this.current) merge(this.current, { guideHighLight: false, intro: { footer: { next: { visible: true } } } });
  }

  /** The user pressed one of the guide's own buttons. */
  async guideClick(direction: 'next' | 'prev' = 'next'): Promise<void> {
    const button = this.current?.intro?.footer?.[direction];
    if (!button) return;
    // A button without a `click` of its own counts as success.
    const verdict = typeof button.click === 'function' ? await button.click(this) : { type: 'success' };
    if (verdict?.type === 'notice' && verdict.msg) this.emit('notify', verdict.msg);
    if (verdict?.type === 'success') {
      if (direction === 'prev') this.prev();
      else this.proceed(verdict);
    }
    this.current?.execute?.(this);
  }

  private moveTo(index: number): void {
    this.stopListening();
    this.index = index;
    // The lock was held for the step just left; kept, it would swallow the clicks of the new one.
    this.isClickLocked = false;
    const step = this.current;
    step?.execute?.(this);
    // The hook may have moved on already.
    if (step?.trigger === 'click' && this.current === step) this.listen();
  }

  private proceed({ jumpStep }: GuideVerdict): void {
    if (jumpStep) this.emit('jumpStep', jumpStep);
    else this.emit('next');
  }

  private listen(): void {
    let control: HTMLElement | undefined;
    let isOver = false;
    const click = (event: Event) => void this.handleClick(event);
    // Covers both phases: before the control is found, `isOver` stops the search and keeps the
    // listener from being attached; afterwards the listener is removed.
    this.stopListening = () => {
      isOver = true;
      control?.removeEventListener('click', click);
      this.stopListening = () => {};
    };
    setTimeout(async () => {
      const found = await this.findControl(() => isOver);
      if (isOver) return;
      control = found;
      control?.addEventListener('click', click);
    });
  }

  private async findControl(isOver = () => false): Promise<HTMLElement | undefined> {
    const { element, elementItemId } = this.current ?? {};
    if (!element) return undefined;
    // Up to eleven look-ups with ten pauses of 100 ms, so a control that appears within about a
    // second is still found.
    for (let attempt = 0; attempt <= LOOK_UPS && !isOver(); attempt++) {
      if (attempt > 0) await delay(100);
      const matches = [...document.querySelectorAll<HTMLElement>(element)];
      // With an id given, no other match stands in for a missing one.
      const found = elementItemId
        ? matches.find(match => match.getAttribute('item-id') === String(elementItemId))
        : matches[0];
      if (found) return found;
    }
    return undefined;
  }

  private async handleClick({ target }: Event): Promise<void> {
    const step = this.current;
    if (this.isClickLocked || !step) return;
    // Held during the awaits below, so a second click can't start a second check. After a success
    // it stays held until the next move.
    this.isClickLocked = true;
    const control = await this.findControl();
    // `closest` climbs from the target, so a click on an icon within the part counts too.
    const isOutside = step.clickElement && !(target instanceof Element && target.closest(step.clickElement));
    if (isOutside) {
      this.isClickLocked = false;
      return;
    }
    if (step.elementType === 'select') setTimeout(() => focusSelected(control));
    const verdict = await this.check(step);
    // The guide may have moved during the check; the verdict is then out of date, and the lock
    // belongs to another step.
    if (this.current !== step) return;
    if (verdict.type !== 'success') {
      if (verdict.type === 'notice') this.emit('notify', verdict.msg);
      // Lets the user try again after a refusal.
      this.isClickLocked = false;
    } else if (step.lastSmallStep) this.emit('nextClickShow');
    else this.proceed(verdict);
  }

  private async check(step: GuideStep): Promise<GuideVerdict> {
    if (!step.checker) return { type: 'success' };
    try {
      // A checker that returns nothing makes the guide wait, as does one that throws, so neither
      // moves it on.
      return (await step.checker(this)) ?? { type: 'wait' };
    } catch (error) {
      logger.error('=> guide checker', step.key, error);
      return { type: 'wait' };
    }
  }
}

const focusSelected = (control?: HTMLElement) =>
  control
    ?.querySelector('[aria-selected="true"], .n-base-select-option--selected')
    ?.classList.add('n-base-select-option--pending');
