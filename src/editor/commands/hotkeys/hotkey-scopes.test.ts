// @vitest-environment happy-dom
import '../../../project/testing/fake-host';
import '../../../project/testing/database';
import { expect, it, vi } from 'vitest';
import { openEditor } from '@/project/testing/open-editor';
import { CLASS_TO_SCOPE, manageHotkeyScope } from './hotkey-scopes';

it('gives the keys to what lies in front, though the focus is still behind it', async () => {
  await openEditor();
  vi.spyOn(Element.prototype, 'getClientRects').mockReturnValue([{}] as never);
  const { active, setRootHotkeyScope } = manageHotkeyScope({ classToScopeMap: CLASS_TO_SCOPE });
  setRootHotkeyScope('editor');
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
