import { nextTick, onBeforeUnmount, watch } from 'vue';
import { isTransparent } from './mask-color';
import { raiseWindow, registerWindow, stackedZIndex, unregisterWindow } from './stacking';

interface ContainerProps {
  show?: boolean;
  /** Classes for the container. */
  rootClass?: string;
  maskColor?: string;
  unstableShowMask?: boolean;
  zIndex?: number;
  /** A press on the window lifts it above others that have this, too. */
  enableModalToggle?: boolean;
}

/** The library draws a container around each window, which has no props for its own look and its place among others. */
export function useContainer(id: string, props: ContainerProps, container: () => HTMLElement | null) {
  function paintMask(): void {
    const mask = container()?.querySelector<HTMLElement>('.n-modal-mask');
    if (!mask || !props.maskColor) return;
    mask.style.background = props.maskColor;
    if (isTransparent(props.maskColor)) mask.style.setProperty('transition-duration', '0s', 'important');
    else mask.style.removeProperty('transition-duration');
  }

  watch(
    () => props.show,
    async show => {
      if (!show) return unregisterWindow(id);
      await nextTick();
      const around = container();
      if (!around) return;
      around.classList.add(...(props.rootClass ?? '').split(/\s+/).filter(Boolean));
      paintMask();
      if (props.enableModalToggle) registerWindow(id, props.zIndex ?? (Number(around.style.zIndex) || 0));
    },
    { immediate: true },
  );
  // A mask that only comes while the window is open comes in the library's colour.
  watch(
    () => [props.maskColor, props.unstableShowMask],
    () => props.show && void nextTick(paintMask),
  );
  watch(
    () => (props.enableModalToggle ? stackedZIndex(id) : undefined),
    zIndex => {
      const around = container();
      if (around && zIndex !== undefined) around.style.zIndex = String(zIndex);
    },
    { flush: 'post' },
  );
  onBeforeUnmount(() => unregisterWindow(id));

  return {
    raise(): void {
      if (props.enableModalToggle) raiseWindow(id);
    },
  };
}
