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

const create = <Tag extends keyof HTMLElementTagNameMap>(tag: Tag, fields: Partial<HTMLElementTagNameMap[Tag]>) =>
  Object.assign(document.createElement(tag), fields);

const createMenu = (items: MenuItem[], choose: (id: string) => void): HTMLElement => {
  const menu = create('div', { className: 'menu', role: 'menu', tabIndex: -1 });
  for (const { id, label, separator } of items) {
    const entry = separator
      ? create('hr', {})
      : create('button', { role: 'menuitem', textContent: label, onclick: () => choose(id) });
    menu.append(entry);
  }
  return menu;
};

/** False for a key that means nothing here. */
const moveByKey = (menu: HTMLElement, key: string): boolean => {
  const buttons = [...menu.querySelectorAll('button')];
  const at = buttons.findIndex(button => button === document.activeElement);
  const next = { ArrowDown: (at + 1) % buttons.length, ArrowUp: Math.max(at, 0) - 1 }[key];
  if (next !== undefined) buttons.at(next)?.focus();
  return next !== undefined;
};

/** Near the window's edges it stands beside the place that was asked for. */
const placeMenu = (menu: HTMLElement, x: number, y: number) => {
  const { width, height } = menu.getBoundingClientRect();
  menu.style.left = `${Math.max(0, Math.min(x, window.innerWidth - width))}px`;
  menu.style.top = `${Math.max(0, Math.min(y, window.innerHeight - height))}px`;
};

/** A menu above all views. Resolves with the chosen item's id, or null when it is left. */
export const showMenu = (x: number, y: number, items: MenuItem[]): Promise<string | null> =>
  new Promise(resolve => {
    // An editing command of the menu works where the keyboard was before.
    const before = document.activeElement;
    const leave = (chosen: string | null) => {
      window.removeEventListener('blur', cancel);
      shade.remove();
      if (before instanceof HTMLIFrameElement) before.contentWindow?.focus();
      resolve(chosen);
    };
    const cancel = () => leave(null);

    const shade = create('div', { className: 'menu-shade' });
    const menu = createMenu(items, leave);
    shade.append(create('style', { textContent: style }), menu);
    shade.addEventListener('pointerdown', event => {
      if (event.target === shade) cancel();
    });
    shade.addEventListener('keydown', event => {
      if (event.key === 'Escape') cancel();
      else if (!moveByKey(menu, event.key)) return;
      event.preventDefault();
    });

    document.body.append(shade);
    placeMenu(menu, x, y);
    menu.focus();
    window.addEventListener('blur', cancel);
  });
