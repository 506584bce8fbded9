import { signOfKey } from '@/protocol/pressed-key';

const MODIFIER_KEYS: Record<string, string | undefined> = {
  Control: 'ctrl',
  Shift: 'shift',
  Alt: 'alt',
  Meta: 'command',
};
const KEY_NAMES: Record<string, string | undefined> = {
  Escape: 'esc',
  Enter: 'enter',
  ' ': 'space',
  Backspace: 'backspace',
  Delete: 'delete',
  ArrowUp: 'up',
  ArrowDown: 'down',
  ArrowLeft: 'left',
  ArrowRight: 'right',
};

export interface KeyBinding {
  /** Alternatives, joined by ","; "*" for every key. */
  keys: string;
  scope: string;
  /** Runs when the key is released, too; the event tells which. */
  keyup?: boolean;
  /** Whether the key is meant for this binding; without it, always. */
  isMeant?(event: KeyboardEvent): boolean;
  /** False lets the browser act as well. */
  preventDefault?: boolean;
  /** Gets the alternative as it is written in `keys`. */
  handle(key: string, event: KeyboardEvent): void;
}

interface Combination {
  text: string;
  modifiers: Set<string>;
  keys: string[];
}

function parse(keys: string): Combination[] {
  return keys.split(',').map(text => {
    const parts = text.split('+').map(part => (part === 'option' ? 'alt' : part));
    const isModifier = (part: string) => ['ctrl', 'shift', 'alt', 'command'].includes(part);
    return { text, modifiers: new Set(parts.filter(isModifier)), keys: parts.filter(part => !isModifier(part)) };
  });
}

/** The key's name as bindings write it. */
const nameOfKey = (event: KeyboardEvent): string =>
  MODIFIER_KEYS[event.key] ?? KEY_NAMES[event.key] ?? signOfKey(event);

const modifiersOf = (event: KeyboardEvent) =>
  new Set(
    [event.ctrlKey && 'ctrl', event.shiftKey && 'shift', event.altKey && 'alt', event.metaKey && 'command'].filter(
      modifier => modifier !== false,
    ),
  );
const isSame = (one: Set<string>, other: Set<string>) =>
  one.size === other.size && [...one].every(key => other.has(key));

/** Hands key events to the bindings of the scope that is active at that moment. */
export class KeyDispatcher {
  private readonly bindings: { binding: KeyBinding; combinations: Combination[] }[] = [];
  private readonly held = new Set<string>();
  private target: EventTarget | undefined;

  constructor(
    private readonly activeScope: () => string,
    private readonly accepts: (event: KeyboardEvent, binding: KeyBinding) => boolean = () => true,
  ) {}

  bind(binding: KeyBinding): void {
    this.bindings.push({ binding, combinations: binding.keys === '*' ? [] : parse(binding.keys) });
  }

  start(target: Document): void {
    this.target = target;
    target.addEventListener('keydown', this.onKey);
    target.addEventListener('keyup', this.onKey);
    globalThis.addEventListener('blur', this.forget);
  }

  stop(): void {
    this.target?.removeEventListener('keydown', this.onKey as EventListener);
    this.target?.removeEventListener('keyup', this.onKey as EventListener);
    globalThis.removeEventListener('blur', this.forget);
    this.bindings.length = 0;
    this.forget();
  }

  private readonly forget = () => this.held.clear();

  private readonly onKey = (given: Event): void => {
    const event = given as KeyboardEvent;
    // Automatic filling of fields sends key events without a key.
    if (!event.key) return;
    const name = nameOfKey(event);
    const isDown = event.type === 'keydown';
    // Keys that go up while ⌘ is held are never told.
    if (event.key === 'Meta') this.forget();
    else if (isDown) this.held.add(name);
    this.dispatch(event, name, isDown);
    if (!isDown) this.held.delete(name);
  };

  private dispatch(event: KeyboardEvent, name: string, isDown: boolean): void {
    const scope = this.activeScope();
    for (const { binding, combinations } of [...this.bindings]) {
      if (binding.scope !== scope || (!isDown && !binding.keyup) || !this.accepts(event, binding)) continue;
      const fired =
        binding.keys === '*'
          ? '*'
          : combinations.find(combination => this.matches(combination, event, name, isDown))?.text;
      if (!fired) continue;
      if (binding.preventDefault !== false) event.preventDefault();
      binding.handle(fired, event);
    }
  }

  private matches({ modifiers, keys }: Combination, event: KeyboardEvent, name: string, isDown: boolean): boolean {
    if (!keys.length) return modifiers.has(name) && (!isDown || isSame(modifiers, modifiersOf(event)));
    if (!keys.includes(name)) return false;
    // Modifiers may have gone up before the key itself.
    if (!isDown) return true;
    return isSame(modifiers, modifiersOf(event)) && keys.every(key => this.held.has(key));
  }
}
