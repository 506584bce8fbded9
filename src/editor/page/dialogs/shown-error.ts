import { computed, shallowRef, watch, type Component } from 'vue';
import type { DeviceExtension } from '@/project/device-extension';
import { useDeviceErrorStore, type DeviceError } from '@/project/stores/device-error-store';

type Action = (ext?: DeviceExtension | null) => unknown;

export interface ErrorEntry extends DeviceError {
  /** Text keys begin like this. */
  msg?: string;
  title?: string;
  contentList?: string[];
  contentComponent?: Component;
  msgSlotName?: string;
  img?: string;
  imgClass?: string;
  closable?: boolean;
  footer?: { text?: string; type?: 'primary'; onClick?(): unknown }[];
  canBeIgnored?: boolean;
  canBeIgnoredHref?: boolean;
  ignoreAction?: Action;
  confirmAction?: Action;
  closeUtilConfirmResolve?: boolean;
  ignoreBtnId?: string;
  confirmBtnId?: string;
  faqBtnId?: string;
  ignoreLabelKey?: string;
  confirmLabelKey?: string;
  faqLabelKey?: string;
  faqUrl?: string;
}

/** A press that comes sooner was meant for the error that stood there before. */
const LEAST_TIME = 500;

/** The newest error of the machine; `onNext` runs when it takes the place of another one. */
export function useShownError(onNext: () => void) {
  const errors = useDeviceErrorStore();
  const newest = computed(() => errors.errorModalList[0] as ErrorEntry | undefined);
  const isOpen = computed(() => errors.visible && newest.value !== undefined);
  /** Stays while the dialog closes. */
  const shown = shallowRef<ErrorEntry>({});
  let shownSince = 0;

  watch(
    newest,
    entry => {
      if (!entry || entry === shown.value) return;
      shown.value = entry;
      shownSince = performance.now();
      onNext();
    },
    { immediate: true },
  );
  watch(isOpen, open => {
    if (open) shownSince = performance.now();
  });

  return { shown, isOpen, isSeen: () => performance.now() - shownSince >= LEAST_TIME };
}
