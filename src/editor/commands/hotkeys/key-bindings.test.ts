// @vitest-environment happy-dom
import { beforeEach, describe, expect, it } from 'vitest';
import { KeyDispatcher } from './key-bindings';

let scope = 'editor';
let fired: string[] = [];
let dispatcher: KeyDispatcher;

const press = (key: string, more: KeyboardEventInit = {}, type: 'keydown' | 'keyup' = 'keydown') => {
  const event = new KeyboardEvent(type, { key, bubbles: true, cancelable: true, ...more });
  document.dispatchEvent(event);
  return event;
};
const bind = (keys: string, more = {}) =>
  dispatcher.bind({ keys, scope: 'editor', handle: (key, event) => fired.push(`${key} ${event.type}`), ...more });

beforeEach(() => {
  dispatcher?.stop();
  fired = [];
  scope = 'editor';
  dispatcher = new KeyDispatcher(() => scope);
  dispatcher.start(document);
});

describe('keys', () => {
  it.each([
    ['ctrl+shift+z,ctrl+y', 'y', { ctrlKey: true }, 'ctrl+y'],
    ['ctrl+shift+z,ctrl+y', 'Z', { ctrlKey: true, shiftKey: true }, 'ctrl+shift+z'],
    ['ctrl+shift+]', '}', { code: 'BracketRight', ctrlKey: true, shiftKey: true }, 'ctrl+shift+]'],
    ['option+x', '≈', { code: 'KeyX', altKey: true }, 'option+x'],
    ['ctrl+=', '+', { code: 'NumpadAdd', ctrlKey: true }, 'ctrl+='],
    ['ctrl+=,ctrl+]', '+', { code: 'BracketRight', ctrlKey: true }, 'ctrl+='], // German
    ['ctrl+-', '-', { code: 'Digit6', ctrlKey: true }, 'ctrl+-'], // French
    ['ctrl+0', 'à', { code: 'Digit0', ctrlKey: true }, 'ctrl+0'],
    ['ctrl+[', ']', { code: 'BracketLeft', ctrlKey: true }, 'ctrl+['], // Hebrew
    ['ctrl+z', 'я', { code: 'KeyZ', ctrlKey: true }, 'ctrl+z'],
    ['up,shift+up', 'ArrowUp', { shiftKey: true }, 'shift+up'],
  ])('fires %s', (keys, key, more, expected) => {
    bind(keys);
    const event = press(key, more);
    expect(fired).toEqual([`${expected} keydown`]);
    expect(event.defaultPrevented).toBe(true);
  });

  it('wants exactly the modifiers that are written', () => {
    bind('v');
    bind('ctrl+g');
    press('v', { ctrlKey: true });
    press('g', { ctrlKey: true, shiftKey: true });
    expect(fired).toEqual([]);
  });

  it('fires a chord only while all of its keys are held', () => {
    bind('ctrl+d+b');
    press('b', { ctrlKey: true });
    press('b', { ctrlKey: true }, 'keyup');
    press('d', { ctrlKey: true });
    expect(fired).toEqual([]);
    press('b', { ctrlKey: true });
    expect(fired).toEqual(['ctrl+d+b keydown']);
  });

  it('tells the release to whoever wants it', () => {
    bind('space', { keyup: true });
    bind('v');
    press(' ');
    press(' ', {}, 'keyup');
    press('v', {}, 'keyup');
    expect(fired).toEqual(['space keydown', 'space keyup']);
  });

  it('leaves keys of other scopes alone', () => {
    bind('delete');
    scope = 'modal';
    expect(press('Delete').defaultPrevented).toBe(false);
    expect(fired).toEqual([]);
  });
});
