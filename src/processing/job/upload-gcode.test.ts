// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia';
import { expect, it, vi } from 'vitest';
import '@/project/testing/fake-host';
import { addFeature } from '@/project/feature';
import { ERROR_MESSAGE } from '@/protocol/processing';
import { mount } from '@/ui/testing/mount';
import { createMachine } from '../testing/scripted-machine';
import UploadGcodeNew from './upload-gcode.vue';

vi.mock('@/platform/files/path-of-file', () => ({ pathOfFile: async () => '/home/maker/plate.gcode' }));

it('calls a file off that is on its way, and keeps it in the dialog', async () => {
  setActivePinia(createPinia());
  const ext = createMachine();
  ext.connected = true;
  addFeature({ services: { device: { ext, deviceInfo: ext.deviceInfo } as never } });
  // Does nothing until send runs and puts its promise's reject here. From then on the transfer
  // stays pending until callOff ends it.
  let fail = (_: unknown) => {};
  const send = vi.fn(() => new Promise<void>((_, reject) => (fail = reject)));
  // Rejects with the bare CANCEL value, not with an Error that wraps it.
  const callOff = vi.fn(async () => fail(ERROR_MESSAGE.CANCEL));
  Object.assign(ext, {
    // Runs the start callback at once with send as the write step, without any check in between.
    uploadGCode: (onStart: (write: () => Promise<void>) => Promise<void>) => onStart(send),
    cancelUploadGCode: callOff,
  });
  await mount(UploadGcodeNew);
  ext.updateReactiveData('uploadGcodeVisible', true);

  const shows = (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text));
  const press = async (label: string) => {
    // A missing button gives undefined, which isn't false either, so the wait covers both a button
    // that isn't there yet and one that is still disabled.
    const button = await vi.waitFor(() => {
      const found = [...document.querySelectorAll('button')].find(one => one.textContent.trim() === label);
      expect(found?.disabled).toBe(false);
      return found!;
    });
    button.click();
  };
  const input = await vi.waitFor(() => {
    const found = document.querySelector<HTMLInputElement>('input[type=file]');
    expect(found).toBeTruthy();
    return found!;
  });
  // Scripts can't simply fill a file input, so the property is defined on the element itself. It
  // must be there before the change event, whose handler reads it.
  Object.defineProperty(input, 'files', { value: [new File(['G0'], 'plate.gcode')] });
  input.dispatchEvent(new Event('change'));
  await shows('plate.gcode');
  await press('device.setting.send');
  await vi.waitFor(() => expect(send).toHaveBeenCalledOnce());
  await press('device.common.cancel');
  // A button hears the last of several quick presses.
  const isFree = () => expect(document.querySelector('.n-button--loading')).toBeNull();
  await vi.waitFor(() => expect(callOff).toHaveBeenCalledOnce());
  await vi.waitFor(isFree);
  // Calling off isn't a failure: no alert appears, and the file stays chosen for another try.
  expect(document.querySelector('.n-alert')).toBeNull();
  expect(document.body.textContent).toContain('plate.gcode');
  // With no transfer under way, the same button now closes the dialog. The count below stays at
  // one, so this press didn't call anything off again.
  await press('device.common.cancel');
  await vi.waitFor(() => expect(ext.reactiveData.uploadGcodeVisible).toBe(false));
  expect(callOff).toHaveBeenCalledOnce();
});
