// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { h, nextTick } from 'vue';
import { mount } from '../testing/mount';
import FooterBar from './footer-bar.vue';
import KvxModalNew from './kvx-modal.vue';
import { createModalApi, useKvxDialog, useKvxModal } from './modal-api';
import ModalProvider from './modal-provider.vue';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  document.body.innerHTML = '';
});
const $ = (selector: string) => document.querySelector<HTMLElement>(selector);

it('gives a mask its colour, also one that comes while the window is open', async () => {
  const transparent = 'rgba(0, 0, 0, 0)';
  const { set } = await mount(KvxModalNew, { show: true, maskColor: transparent, unstableShowMask: false });
  expect($('.n-modal-mask')).toBeNull();
  await set({ unstableShowMask: true });
  await nextTick();
  expect($('.n-modal-mask')!.style.background).toBe(transparent);
});

it('is dragged by its header until the button is released', async () => {
  vi.spyOn(document.body, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 1000, 800));
  const getPosition = vi.fn();
  await mount(KvxModalNew, { show: true, title: 'Fonts', draggable: true, x: 100, y: 50, onGetPosition: getPosition });
  const header = $('.kvx-modal__header')!;
  const point = (type: string, clientX: number, clientY: number) =>
    header.dispatchEvent(new PointerEvent(type, { clientX, clientY, pointerId: 1, bubbles: true }));
  point('pointerdown', 110, 60);
  point('pointermove', 130, 90);
  point('pointerup', 130, 90);
  point('pointermove', 400, 400);
  expect(getPosition.mock.lastCall).toEqual([{ x: 120, y: 80 }]);
});

describe('modals made by a call', () => {
  it('opens a tick after its making and leaves the list after it has closed', async () => {
    const api = createModalApi();
    const record = api.create('card', { title: 'A' });
    expect([record.show, record.maskClosable]).toEqual([false, true]);
    await nextTick();
    expect(record.show).toBe(true);
    record.update({ title: 'B' });
    expect(api.modalListRef.value[0].title).toBe('B');
    api.destroy('unknown');
    api.create('card');
    api.destroyAll();
    expect(api.modalListRef.value.map(({ show }) => show)).toEqual([false, false]);
    await vi.advanceTimersByTimeAsync(500);
    expect(api.modalListRef.value).toEqual([]);
  });

  it.each([
    ['no handler', undefined, false],
    ['another result', () => 1, false],
    ['false', () => false, true],
    ['a promise of false', async () => false, true],
  ])('stays open after the positive button: %s', async (_name, onPositiveClick, stays) => {
    const record = createModalApi().create('dialog', onPositiveClick ? { onPositiveClick } : {});
    await nextTick();
    await record.onPositiveClick!();
    expect(record.show).toBe(stays);
  });

  it('takes a double click as one answer', async () => {
    const onPositiveClick = vi.fn(() => new Promise(done => setTimeout(done, 50)));
    const api = createModalApi();
    api.create('dialog', { title: 'Delete?', positiveText: 'Delete', onPositiveClick });
    await mount(ModalProvider, { api });
    await vi.advanceTimersByTimeAsync(50);
    const click = () => $('.n-dialog__action .n-button--primary-type')?.click();
    click();
    click();
    await vi.advanceTimersByTimeAsync(100);
    click();
    expect(onPositiveClick).toHaveBeenCalledTimes(1);
  });

  it('closes by Escape and by the mask only where it may', async () => {
    const api = createModalApi();
    const record = api.create('dialog', { closeOnEsc: false, onMaskClick: () => undefined });
    await nextTick();
    await record.onEsc!();
    expect(record.show).toBe(true);
    await record.onMaskClick!();
    expect(record.show).toBe(false);
  });

  it('doesn’t hear of the press of Escape that brought it up', async () => {
    const esc = vi.fn();
    const question = await mount(KvxModalNew, { preset: 'dialog', show: false, title: 'Save?', onEsc: esc });
    await mount(KvxModalNew, { show: true, title: 'Edit', onEsc: () => question.set({ show: true }) });
    const press = () => new KeyboardEvent('keydown', { code: 'Escape', key: 'Escape', bubbles: true });
    const first = press();
    document.dispatchEvent(first);
    await nextTick();
    expect($('.n-dialog')?.textContent).toContain('Save?');
    // Others still hear of it; the next one counts, however soon it follows.
    document.dispatchEvent(first);
    expect(esc).not.toHaveBeenCalled();
    document.dispatchEvent(press());
    expect(esc).toHaveBeenCalledTimes(1);
  });

  it('is there for all code of the page once it is set up, with plain defaults', async () => {
    const api = createModalApi();
    expect(useKvxModal(api)).toBe(api);
    const record = useKvxDialog().warning({ title: 'Delete?', negativeButtonProps: { disabled: true } });
    expect(record).toMatchObject({ type: 'warning', negativeButtonProps: { ghost: false, disabled: true } });
    await mount(ModalProvider, { api }, { default: () => h('p', 'page') });
    await vi.advanceTimersByTimeAsync(50);
    expect($('.n-dialog')?.textContent).toContain('Delete?');
  });
});

describe('card', () => {
  const open = (props: Record<string, unknown>, slots = {}) =>
    mount(KvxModalNew, { show: true, ...props }, { default: () => 'Text', ...slots });

  it('has a header only with something to put in it', async () => {
    await open({ closable: true });
    expect([$('.kvx-modal__header'), $('.kvx-modal__close')]).toEqual([null, null]);
    document.body.innerHTML = '';
    const close = vi.fn();
    await open({ title: 'Export', closable: true, onClose: close });
    $('.kvx-modal__close')!.click();
    expect(close).toHaveBeenCalledTimes(1);
  });

  it('takes no click any more while it fades away', async () => {
    const start = vi.fn();
    const { set } = await open({}, { default: () => h('button', { class: 'start', onClick: start }) });
    $('.start')!.click();
    await set({ show: false });
    $('.start')?.click();
    expect(start).toHaveBeenCalledTimes(1);
  });

  it('prefers its buttons to the footer slot, unless told otherwise', async () => {
    const footer = () => h('i', { class: 'own-footer' });
    await open({ footer: [{ label: 'OK' }] }, { footer });
    expect([Boolean($('.kvx-footer-bar')), Boolean($('.own-footer'))]).toEqual([true, false]);
    document.body.innerHTML = '';
    await open({ footer: [{ label: 'OK' }], footerCustomize: true }, { footer });
    expect([Boolean($('.kvx-footer-bar')), Boolean($('.own-footer'))]).toEqual([false, true]);
    document.body.innerHTML = '';
    await open({ preset: 'dialog', title: 'Ask', footer: [{ label: 'OK' }] });
    expect($('.kvx-footer-bar')).toBeNull();
  });

  it('hears of Escape while it is the top window', async () => {
    const esc = vi.fn();
    await open({ title: 'A', onEsc: esc });
    const press = (key: string) => document.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    press('a');
    press('Escape');
    expect(esc).toHaveBeenCalledTimes(1);
    // A field in it that takes the key for itself gives back its own text, and the window stays.
    const field = $('.n-modal')!.appendChild(document.createElement('input'));
    field.dataset.takesEscape = '';
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
    expect(esc).toHaveBeenCalledTimes(1);
  });

  it.each([
    ['another one without a mask', { unstableShowMask: false }, 1],
    ['a question', {}, 0],
  ])('without a mask, it hears of Escape pressed inside it below %s', async (_, above, times) => {
    const esc = vi.fn();
    await open({ title: 'Settings', unstableShowMask: false, onEsc: esc });
    const own = $('.n-modal')!;
    await open({ title: 'Above', ...above });
    own.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
    expect(esc).toHaveBeenCalledTimes(times);
  });
});

it('puts the footer buttons into two groups and leaves hidden ones out', async () => {
  const footer = [{ label: 'OK' }, { label: 'Help', position: 'left' }, { label: 'No', hidden: true }];
  const groups = async (footerType?: string) => {
    const { root } = await mount(FooterBar, { footer, footerType });
    return [...root.querySelectorAll('.kvx-footer-bar__group')].map(group => group.textContent?.trim());
  };
  expect(await groups()).toEqual(['Help', 'OK']);
  expect(await groups('center')).toEqual(['HelpOK']);
});
