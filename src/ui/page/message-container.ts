import type { InjectionKey } from 'vue';

/** Sets the class of the container that shows the page's messages; "" clears it. */
export const MESSAGE_CONTAINER_CLS_KEY: InjectionKey<(className?: string) => void> = Symbol('message-container-cls');
