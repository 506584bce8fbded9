import { nanoid } from 'nanoid';
import { markRaw, nextTick, reactive, ref } from 'vue';
import { oneAnswer } from './one-answer';
import type { DialogApi, ModalApi, ModalOptions, ModalPreset, ModalRecord } from './types';

const LEAVE_TIME = 500;

const dialogDefaults = () => ({
  showIcon: true,
  closable: true,
  negativeButtonProps: { ghost: false },
  positiveButtonProps: { type: 'primary' },
});

export function createModalApi(): ModalApi {
  const modalListRef = ref<ModalRecord[]>([]) as ModalApi['modalListRef'];
  const find = (key: string) => modalListRef.value.find(record => record.key === key);

  function destroy(key: string): void {
    const record = find(key);
    if (!record) return;
    record.show = false;
    setTimeout(() => {
      modalListRef.value = modalListRef.value.filter(other => other.key !== key);
    }, LEAVE_TIME);
  }

  function update(key: string, patch: ModalOptions): void {
    const record = find(key);
    if (record) Object.assign(record, handlersFor(key, patch));
  }

  /** Lays the closing behaviour around the handlers that the options name: all but false, also a promised one, closes. */
  function handlersFor(key: string, options: ModalOptions): ModalOptions {
    const wrapped: ModalOptions = { ...options };
    if (typeof options.content === 'object') wrapped.content = markRaw(options.content);
    for (const name of ['onPositiveClick', 'onNegativeClick', 'onClose'] as const) {
      if (!(name in options)) continue;
      const answer = oneAnswer(options[name]);
      wrapped[name] = async event => {
        if ((await answer(event)) !== false) destroy(key);
      };
    }
    const closers = { onEsc: 'closeOnEsc', onMaskClick: 'maskClosable' } as const;
    for (const name of ['onEsc', 'onMaskClick'] as const) {
      if (!(name in options)) continue;
      wrapped[name] = async event => {
        const mayClose = (await options[name]?.(event)) !== false;
        if (mayClose && find(key)?.[closers[name]]) destroy(key);
      };
    }
    return wrapped;
  }

  function create(preset: ModalPreset, options: ModalOptions = {}): ModalRecord {
    const key = nanoid();
    const listeners = {
      onPositiveClick: undefined,
      onNegativeClick: undefined,
      onClose: undefined,
      onEsc: undefined,
      onMaskClick: undefined,
    };
    const record = reactive<ModalRecord>({
      maskClosable: true,
      closeOnEsc: true,
      ...handlersFor(key, { ...listeners, ...options }),
      key,
      preset,
      show: false,
      destroy: () => destroy(key),
      update: patch => update(key, patch),
    });
    modalListRef.value.push(record);
    void nextTick(() => {
      if (find(key)) record.show = true;
    });
    return record;
  }

  const dialog =
    (type: keyof DialogApi) =>
    (options: ModalOptions): ModalRecord => {
      const defaults = dialogDefaults();
      return create('dialog', {
        ...defaults,
        ...options,
        type,
        negativeButtonProps: { ...defaults.negativeButtonProps, ...options.negativeButtonProps },
        positiveButtonProps: { ...defaults.positiveButtonProps, ...options.positiveButtonProps },
      });
    };

  return {
    modalListRef,
    create,
    destroy,
    update,
    destroyAll: () => modalListRef.value.forEach(record => destroy(record.key)),
    info: dialog('info'),
    success: dialog('success'),
    warning: dialog('warning'),
    error: dialog('error'),
  };
}

let pageApi: ModalApi | undefined;

/** The page's frame hands the API in; afterwards any code of the page calls it without. */
export function useKvxModal(api?: ModalApi): ModalApi {
  if (api) pageApi = api;
  if (!pageApi) throw new Error('The page has not set up its modals yet');
  return pageApi;
}

export function useKvxDialog(api?: ModalApi): DialogApi {
  const { info, success, warning, error } = useKvxModal(api);
  return { info, success, warning, error };
}
