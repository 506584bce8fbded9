/*
 * Describes modals that are opened from code. A caller passes options, gets back a record made of
 * the same fields plus a key, a preset and a visibility, and changes or removes it through that
 * record or, by key, through the API that components inject. The constants give the presets and
 * layouts as plain strings, and types are derived from them where needed.
 */
import type { Component, InjectionKey, Ref, VNode } from 'vue';

export const MODAL_TYPE = { CARD: 'card', DIALOG: 'dialog' } as const;
export const MODAL_FOOTER_TYPE = { CENTER: 'center', SPLIT: 'split' } as const;
export const HEADER_TITLE_ALIGN = { LEFT: 'left', CENTER: 'center' } as const;

/**
 * Derived from the values of the constant, here 'card' | 'dialog', so a preset added there is
 * accepted here without another edit.
 */
export type ModalPreset = (typeof MODAL_TYPE)[keyof typeof MODAL_TYPE];

export interface FooterButton {
  id?: string;
  label?: string;
  text?: string;
  type?: string;
  disabled?: boolean;
  loading?: boolean;
  hidden?: boolean;
  /**
   * Intersecting string with {} keeps the compiler from folding the two literals into string:
   * editors still suggest them, while any other text is accepted.
   */
  position?: 'left' | 'right' | (string & {});
  tooltip?: { content?: string; [prop: string]: unknown };
  onClick?: (event: MouseEvent) => unknown;
  [prop: string]: unknown;
}

export type ModalContent = string | Component | (() => VNode | VNode[] | string);

export interface ModalOptions {
  title?: string | (() => VNode | string);
  content?: ModalContent;
  type?: string;
  positiveText?: string;
  negativeText?: string;
  positiveButtonProps?: Record<string, unknown>;
  negativeButtonProps?: Record<string, unknown>;
  maskClosable?: boolean;
  closeOnEsc?: boolean;
  footer?: FooterButton[];
  onPositiveClick?: (event?: Event) => unknown;
  onNegativeClick?: (event?: Event) => unknown;
  onClose?: (event?: Event) => unknown;
  onEsc?: (event?: Event) => unknown;
  onMaskClick?: (event?: Event) => unknown;
  onAfterLeave?: () => void;
  [prop: string]: unknown;
}

/** One programmatic modal; a changed field redraws it. */
export interface ModalRecord extends ModalOptions {
  key: string;
  preset: ModalPreset;
  show: boolean;
  destroy(): void;
  update(patch: ModalOptions): void;
}

export interface DialogApi {
  info(options: ModalOptions): ModalRecord;
  success(options: ModalOptions): ModalRecord;
  warning(options: ModalOptions): ModalRecord;
  error(options: ModalOptions): ModalRecord;
}

export interface ModalApi extends DialogApi {
  /** The open modals, oldest first. */
  modalListRef: Ref<ModalRecord[]>;
  create(preset: ModalPreset, options?: ModalOptions): ModalRecord;
  destroy(key: string): void;
  update(key: string, patch: ModalOptions): void;
  destroyAll(): void;
}

/**
 * The key carries its type, so inject gives a ModalApi or undefined without a cast.
 */
export const ModalApiInjectionKey: InjectionKey<ModalApi> = Symbol('kvx-modal-api');
