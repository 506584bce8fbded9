/** What acts when it is pressed. A sign that only explains itself keeps its tip. */
const CONTROL = 'button, a, label, [role="button"], [role="tab"], [role="menuitem"], [role="option"]';
/** In which the tip of a control that was left fades away. */
const FADE_TIME = 250;

const controlAt = (target: EventTarget | null) => (target instanceof Element ? target.closest(CONTROL) : null);

/**
 * Who presses a control knows it: its tip goes, and none comes until the pointer has moved to another control. What comes
 * up under a pointer that rests wasn't pointed at.
 */
export function endTipsWithPress(): void {
  const { dataset } = document.documentElement;
  let pressed: Element | null = null;
  /** Of the pointer. */
  let place = '';
  let timer: ReturnType<typeof setTimeout> | undefined;
  const placeOf = ({ clientX, clientY }: MouseEvent) => `${clientX} ${clientY}`;
  const listen = <Type extends 'pointerdown' | 'mousemove' | 'mouseover'>(
    type: Type,
    listener: (event: WindowEventMap[Type]) => void,
  ) => window.addEventListener(type, listener, { capture: true, passive: true });

  listen('mousemove', event => (place = placeOf(event)));
  listen('pointerdown', event => {
    const control = controlAt(event.target);
    // Before a finger lets go there is no tip.
    if (!control || event.pointerType !== 'mouse' || control.closest('.n-tooltip')) return;
    clearTimeout(timer);
    pressed = control;
    place = placeOf(event);
    dataset.tips = 'none';
  });
  listen('mouseover', event => {
    if (!pressed) return;
    // What has come up in the place of the pressed control stands for it.
    if (placeOf(event) === place) pressed = controlAt(event.target) ?? pressed;
    else if (!pressed.contains(event.target as Node)) {
      pressed = null;
      timer = setTimeout(() => delete dataset.tips, FADE_TIME);
    }
  });
}
