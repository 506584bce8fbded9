import type { MenuItem } from '@/protocol/shell-page';

const style = `
  .menu-shade { position: fixed; inset: 0; z-index: 2147483647; }
  .menu { position: absolute; min-width: 160px; padding: 4px; background: #fff; border: 1px solid #d9d9de;
    border-radius: 4px; box-shadow: 0 4px 16px rgb(0 0 0 / 12%); font: 14px 'Inter Variable', system-ui, sans-serif; }
  .menu button { display: block; width: 100%; height: 32px; padding: 0 12px; border: 0; border-radius: 2px;
    background: none; color: #1a1a1e; font: inherit; text-align: left; }
  .menu button:hover, .menu button:focus-visible { background: #f2f3f5; outline: none; }
  .menu:focus { outline: none; }
  .menu hr { margin: 4px 8px; border: 0; border-top: 1px solid #d9d9de; }`;

/** A menu above all views. Resolves with the chosen item's id, or null when it is left. */
export const showMenu = (x: number, y: number, items: MenuItem[]): Promise<string | null> =>
  new Promise(resolve => {
    const shade = document.createElement('div');
    shade.className = 'menu-shade';
    const sheet = document.createElement('style');
    sheet.textContent = style;
    const menu = document.createElement('div');
    menu.className = 'menu';
    menu.setAttribute('role', 'menu');
    menu.tabIndex = -1;
    shade.append(sheet, menu);

    // An editing command of the menu works where the keyboard was before.
    const before = document.activeElement;
    const leave = (chosen: string | null) => {
      window.removeEventListener('blur', cancel);
      shade.remove();
      if (before instanceof HTMLIFrameElement) before.contentWindow?.focus();
      resolve(chosen);
    };
    const cancel = () => leave(null);

    for (const { id, label, separator } of items) {
      if (separator) {
        menu.append(document.createElement('hr'));
        continue;
      }
      const button = document.createElement('button');
      button.setAttribute('role', 'menuitem');
      button.textContent = label;
      button.addEventListener('click', () => leave(id));
      menu.append(button);
    }

    shade.addEventListener('pointerdown', event => {
      if (event.target === shade) cancel();
    });
    shade.addEventListener('keydown', event => {
      const buttons = [...menu.querySelectorAll('button')];
      const at = buttons.indexOf(document.activeElement as HTMLButtonElement);
      const next = { ArrowDown: (at + 1) % buttons.length, ArrowUp: Math.max(at, 0) - 1 }[event.key];
      if (next !== undefined) buttons.at(next)?.focus();
      else if (event.key === 'Escape') cancel();
      else return;
      event.preventDefault();
    });

    document.body.append(shade);
    const { width, height } = menu.getBoundingClientRect();
    menu.style.left = `${Math.max(0, Math.min(x, window.innerWidth - width))}px`;
    menu.style.top = `${Math.max(0, Math.min(y, window.innerHeight - height))}px`;
    menu.focus();
    window.addEventListener('blur', cancel);
  });
