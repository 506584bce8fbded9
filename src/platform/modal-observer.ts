export interface ModalObserverOptions {
  containerClass: string;
  wrapperClass: string;
  modalClass: string;
  /** Gets the container where that has gone as a whole. */
  onModalWrapperRemove?: (wrapper: Element) => void;
}

/** Gives each modal that appears the keyboard focus. */
export class ModalObserver {
  private readonly containers = new Map<Element, MutationObserver[]>();
  private targetObserver: MutationObserver | undefined;

  constructor(private readonly options: ModalObserverOptions) {}

  observe(target: string | NodeListOf<Node> | Node, observeOptions: MutationObserverInit = { childList: true }): void {
    this.disconnect();
    this.targetObserver = new MutationObserver(records => {
      for (const record of records) {
        this.find(record.addedNodes, this.options.containerClass).forEach(this.watchContainer);
        for (const container of this.find(record.removedNodes, this.options.containerClass)) {
          this.forgetContainer(container);
          this.options.onModalWrapperRemove?.(container);
        }
      }
    });
    for (const node of nodesOf(target)) this.targetObserver.observe(node, observeOptions);
  }

  isInModal(node: Node | null): boolean {
    const element = node instanceof Element ? node : node?.parentElement;
    return Boolean(element?.closest(toSelector(this.options.containerClass)));
  }

  disconnect(): void {
    this.targetObserver?.disconnect();
    this.targetObserver = undefined;
    for (const container of [...this.containers.keys()]) this.forgetContainer(container);
  }

  private find(nodes: NodeList, name: string): Element[] {
    return [...nodes].filter((node): node is Element => node instanceof Element && node.matches(toSelector(name)));
  }

  private readonly watchContainer = (container: Element) => {
    if (this.containers.has(container)) return;
    const styleObserver = new MutationObserver(records => {
      for (const { target, oldValue } of records)
        if (/display:\s*none/.test(oldValue ?? '') && !isHidden(target as HTMLElement)) this.focus(target as Element);
    });
    const watchWrapper = (wrapper: Element) => {
      styleObserver.observe(wrapper, { attributes: true, attributeFilter: ['style'], attributeOldValue: true });
      if (!isHidden(wrapper as HTMLElement)) this.focus(wrapper);
    };
    const childObserver = new MutationObserver(records => {
      for (const record of records) {
        this.find(record.addedNodes, this.options.wrapperClass).forEach(watchWrapper);
        for (const wrapper of this.find(record.removedNodes, this.options.wrapperClass))
          this.options.onModalWrapperRemove?.(wrapper);
      }
    });
    childObserver.observe(container, { childList: true });
    this.containers.set(container, [childObserver, styleObserver]);
    container.querySelectorAll(toSelector(this.options.wrapperClass)).forEach(watchWrapper);
  };

  private readonly forgetContainer = (container: Element) => {
    this.containers.get(container)?.forEach(observer => observer.disconnect());
    this.containers.delete(container);
  };

  private focus(wrapper: Element): void {
    const modal = wrapper.querySelector<HTMLElement>(toSelector(this.options.modalClass));
    for (const element of [wrapper as HTMLElement, modal])
      if (element && !element.hasAttribute('tabindex')) element.setAttribute('tabindex', '-1');
    // What the window shows may have put the cursor into one of its fields.
    if (!modal?.contains(document.activeElement)) modal?.focus();
  }
}

function nodesOf(target: string | NodeListOf<Node> | Node): Node[] {
  if (typeof target === 'string') return [...document.querySelectorAll(target)];
  return 'length' in target ? [...target] : [target];
}
const toSelector = (name: string) => (/^[\w-]+$/.test(name) ? `.${name}` : name);
const isHidden = (element: HTMLElement) => element.style?.display === 'none';
