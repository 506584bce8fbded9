// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import { expect, it, vi } from 'vitest';
import { nextTick } from 'vue';
import { features } from '@/project/feature';
import { EditDragglePanelType, useEditDragglePanelStore } from '@/project/stores/edit-panel-store';
import { openEditor } from '@/project/testing/open-editor';
import { mount } from '@/ui/testing/mount';
import DisplayEditDragglePanel from './display-edit-draggle-panel.vue';

/**
 * `vi.mock` is moved to the top of the module, so what its factory refers to must be hoisted too.
 */
const button = vi.hoisted(() => ({ click: vi.fn() }));
vi.mock('@/project/open-edit-panel', () => ({ findPanelButton: () => button }));

it('presses the strip’s button below it when it has gone, but not after another panel', async () => {
  await openEditor();
  const store = useEditDragglePanelStore();
  features.editPanels.Outline = { render: () => null };
  store.activePanel = EditDragglePanelType.Outline;
  const { find } = await mount(DisplayEditDragglePanel);
  const show = async (isVisible: boolean) => {
    store.editDragglePanelVisible = isVisible;
    await nextTick();
  };
  // Calls the modal's handler directly, so the test itself decides when the panel has finished
  // leaving.
  const tell = (event: string) => (find('kvx-modal').props[event] as (event?: object) => void)({});
  await show(true);
  tell('onMaskClick');
  await nextTick();
  // Showing the panel again must cancel the earlier click on the mask: it then goes without one,
  // and the button stays unpressed.
  await show(true);
  await show(false);
  tell('onAfterLeave');
  expect(button.click).not.toHaveBeenCalled();

  // Here nothing is shown between the click and the end of leaving, so the button is pressed
  // exactly once.
  store.activePanel = EditDragglePanelType.Outline;
  await show(true);
  tell('onMaskClick');
  await nextTick();
  tell('onAfterLeave');
  expect(button.click).toHaveBeenCalledOnce();
});
