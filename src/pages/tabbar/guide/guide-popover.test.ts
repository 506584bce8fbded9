// @vitest-environment happy-dom
import type { PopoverDOM } from 'driver.js';
import { expect, it } from 'vitest';
import { fillPopover } from './guide-popover';

it('shows what a package brings as text, and no picture from elsewhere', () => {
  const description = document.createElement('div');
  const markup = '<img src="https://elsewhere.example/a.gif" onerror="alert(1)"><p>Press {descKey} <b>now</b></p>';
  fillPopover({ description } as unknown as PopoverDOM, {
    element: '#a',
    descKey: 'Start',
    popover: { description: markup },
  });
  expect(description.textContent).toBe('Press Start now');
  expect(description.querySelectorAll('img, b')).toHaveLength(0);
});
