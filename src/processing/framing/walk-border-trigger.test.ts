// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { expect, it, vi } from 'vitest';
import { neighbours } from '@/project/neighbours';
import { openEditor } from '@/project/testing/open-editor';
import { mount } from '@/ui/testing/mount';
import { useProcessingStore } from '../job/processing-store';
import { createMachine } from '../testing/scripted-machine';
import WalkBorderTrigger from './walk-border-trigger.vue';

it('moves no other machine that takes the place of the one that was to frame', async () => {
  await openEditor();
  const [asked, other] = [createMachine('Marlo'), createMachine('KM610')];
  const choose = (ext: typeof asked) => (neighbours.device = { ext, deviceInfo: ext.deviceInfo } as never);
  const moved: unknown[] = [];
  vi.spyOn(useProcessingStore(), 'walkBorder').mockImplementation(async () => void moved.push(neighbours.device.ext));
  asked.connected = asked.reactiveData.walkBorder.enable = true;
  choose(asked);
  await mount(WalkBorderTrigger, { page: 'editor' });
  const press = () => document.querySelector<HTMLElement>('#walkBorderBtn')!.click();

  asked.parseData = async () => void choose(other);
  press();
  await vi.waitFor(() => expect(neighbours.device.ext).toBe(other));
  await new Promise(done => setTimeout(done));
  choose(asked);
  asked.parseData = async () => {};
  // It takes the next press once it has done with the last one.
  await vi.waitFor(() => {
    press();
    expect(moved).toContain(asked);
  });
  expect(moved).not.toContain(other);
});
