import { useMessage, type MessageOptions, type MessageReactive } from 'naive-ui';

interface OverlayOptions {
  /** Nothing on the page can be pressed meanwhile. */
  overlay?: boolean;
  duration?: number;
}
type Content = Parameters<ReturnType<typeof useMessage>['info']>[0];
const KINDS = ['info', 'success', 'warning', 'error', 'loading'] as const;

/** Messages that keep the page still as long as they are shown. Called while a component is set up. */
export function useOverlayMessage(defaults: OverlayOptions = { overlay: true }) {
  const messages = useMessage();
  const show =
    (kind: (typeof KINDS)[number]) =>
    (content: Content, given: OverlayOptions = {}) => {
      const { overlay, duration } = { ...defaults, ...given };
      const mask = overlay ? document.body.appendChild(document.createElement('div')) : undefined;
      if (mask) mask.className = 'overlay-message-mask';
      const options: MessageOptions = {
        onAfterLeave: () => mask?.remove(),
        ...(duration !== undefined && { duration }),
      };
      const message: MessageReactive = messages[kind](content, options);
      const { destroy } = message;
      message.destroy = () => {
        mask?.remove();
        destroy();
      };
      return message;
    };
  return Object.fromEntries(KINDS.map(kind => [kind, show(kind)])) as Record<
    (typeof KINDS)[number],
    ReturnType<typeof show>
  >;
}
