// @vitest-environment happy-dom
import '../../../project/testing/fake-host';
import '../../../project/testing/database';
import { expect, it, vi } from 'vitest';
import { openEditor } from '@/project/testing/open-editor';
import { CLASS_TO_SCOPE, manageHotkeyScope } from './hotkey-scopes';

const manage = async () => {
  await openEditor();
  vi.spyOn(Element.prototype, 'getClientRects').mockReturnValue([{}] as never);
  const manager = manageHotkeyScope({ classToScopeMap: CLASS_TO_SCOPE });
  manager.setRootHotkeyScope('editor');
  return manager;
};

it('gives the keys to what lies in front, though the focus is still behind it', async () => {
  const { active } = await manage();
  const open = (scope = '') =>
    document.body.insertAdjacentHTML(
      'beforeend',
      `<div class="n-modal-container"><div class="n-modal-mask"></div><div class="n-modal" ${scope}></div></div>`,
    );
  expect(active()).toBe('editor');
  open('data-hotkey-scope="editPanel"');
  expect(active()).toBe('editPanel');
  open();
  expect(active()).toBe('modal');
});

it('gives them back to the drawing when what had the focus has gone unseen', async () => {
  const { active } = await manage();
  document.body.innerHTML = '<section data-hotkey-scope="processing"><button>Pause</button></section>';
  const pause = document.querySelector('button')!;
  pause.focus();
  expect(active()).toBe('processing');
  // As a hidden tab's page closes the screens of its job.
  vi.spyOn(pause, 'checkVisibility').mockReturnValue(false);
  expect(active()).toBe('editor');
});
