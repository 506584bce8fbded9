// @vitest-environment happy-dom
import '../../../project/testing/fake-host';
import '../../../project/testing/database';
import { afterAll, afterEach, expect, it, vi } from 'vitest';
import { openEditor } from '@/project/testing/open-editor';
import { CLASS_TO_SCOPE, manageHotkeyScope } from './hotkey-scopes';

afterEach(() => void vi.restoreAllMocks());
// The scope is read again a frame after the focus has moved.
afterAll(() => new Promise(done => setTimeout(done, 100)));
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

it.each(['the focus was on its button', 'nothing had the focus'])(
  'gives them back to the drawing when a hidden tab closes the screens of its job: %s',
  async where => {
    const { active } = await manage();
    document.body.innerHTML =
      '<main id="editorContainer"></main><section data-hotkey-scope="processing"><button>Pause</button></section>';
    const editor = document.getElementById('editorContainer')!;
    const pause = document.querySelector('button')!;
    pause.focus();
    editor.inert = true;
    if (where.startsWith('nothing')) pause.blur();
    expect(active()).toBe('processing');
    // They go, and no event tells of it.
    vi.spyOn(Element.prototype, 'checkVisibility').mockReturnValue(false);
    editor.inert = false;
    expect(active()).toBe('editor');
  },
);
