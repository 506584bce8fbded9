import { NButton, NInput } from 'naive-ui';
import { defineComponent, h, ref, unref, type Ref } from 'vue';
import { logger } from '@/platform/logger';
import { labelText, type ModalApi, type ModalRecord } from '@/ui';

interface DialogOptions {
  title: string;
  positiveText: string;
  negativeText: string;
  positiveClick: () => unknown;
  negativeClick?: () => unknown;
  positiveButtonId?: string;
  negativeButtonId?: string;
  positiveButtonProps?: Record<string, unknown>;
  negativeButtonProps?: Record<string, unknown>;
  positiveButtonDisabled?: Ref<boolean>;
  [option: string]: unknown;
}
interface ContentOptions {
  updateValue: (text: string) => void;
  /** After Enter; a word that is still being composed ends with it, too. */
  confirm?: () => unknown;
  [attribute: string]: unknown;
}

const DialogInputContent = defineComponent({
  props: { options: { type: Object, required: true } },
  setup(props, { expose }) {
    const input = ref<InstanceType<typeof NInput> | null>(null);
    expose({ focus: () => input.value?.focus() });
    const { updateValue, confirm, ...attributes } = props.options as ContentOptions;
    const onKeydown = (event: KeyboardEvent) => event.key === 'Enter' && !event.isComposing && confirm?.();
    return () => h(NInput, { placeholder: '', ...attributes, ref: input, onUpdateValue: updateValue, onKeydown });
  },
});

const ACTIONS = { display: 'flex', gap: '12px', justifyContent: 'flex-end', marginTop: '16px' };

/** Asks for a line of text. Neither the mask nor Escape throws it away. */
export function createDialogInput(request: {
  dialog: Pick<ModalApi, 'create'>;
  dialogOptions: DialogOptions;
  contentOptions: ContentOptions;
}): ModalRecord {
  const { dialog, dialogOptions, contentOptions } = request;
  logger.info('=> createDialogInput', contentOptions);
  const {
    title,
    positiveText,
    negativeText,
    positiveClick,
    negativeClick,
    positiveButtonId,
    negativeButtonId,
    positiveButtonProps,
    negativeButtonProps,
    positiveButtonDisabled,
    ...rest
  } = dialogOptions;
  let content: { focus(): void } | null = null;
  // A second click or Enter must not do it twice.
  let isBusy = false;
  const confirm = async () => {
    if (isBusy || unref(positiveButtonDisabled)) return;
    isBusy = true;
    try {
      await positiveClick();
    } finally {
      isBusy = false;
    }
  };
  const record: ModalRecord = dialog.create('card', {
    width: 400,
    maskClosable: false,
    closeOnEsc: false,
    showIcon: false,
    trapFocus: false,
    ...rest,
    title: labelText(title),
    footerCustomize: true,
    // The window takes the focus while it opens.
    onAfterEnter: () => content?.focus(),
    content: () => [
      h(DialogInputContent, {
        options: { ...contentOptions, confirm },
        ref: part => (content = part as typeof content),
      }),
      h('div', { class: 'dialog-input__actions', style: ACTIONS }, [
        h(
          NButton,
          {
            id: negativeButtonId,
            ...negativeButtonProps,
            onClick: () => (negativeClick ? negativeClick() : record.destroy()),
          },
          () => labelText(negativeText),
        ),
        h(
          NButton,
          {
            id: positiveButtonId,
            type: 'primary',
            ...positiveButtonProps,
            disabled: unref(positiveButtonDisabled),
            onClick: confirm,
          },
          () => labelText(positiveText),
        ),
      ]),
    ],
  });
  return record;
}
