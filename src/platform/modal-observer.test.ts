// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { ModalObserver } from './modal-observer';

it('tells of a dialog that has gone together with its container', async () => {
  const onModalWrapperRemove = vi.fn();
  const classes = { containerClass: 'container', wrapperClass: 'wrapper', modalClass: 'modal' };
  new ModalObserver({ ...classes, onModalWrapperRemove }).observe(document.body);
  document.body.innerHTML = '<div class="container"><div class="wrapper"><div class="modal"></div></div></div>';
  await vi.waitFor(() => expect(document.activeElement?.className).toBe('modal'));
  document.querySelector('.container')!.remove();
  await vi.waitFor(() => expect(onModalWrapperRemove).toHaveBeenCalled());
});
