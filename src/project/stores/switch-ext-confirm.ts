import { reactive } from 'vue';

const nothing = (): void => {};
const switchState = reactive({ visible: false });

/** The question whether the project moves to another machine. */
export const switchExtConfirm = {
  type: 'extId' as 'extId' | 'power',
  handler: { confirm: nothing, cancel: nothing },
  listener: nothing as (visible: boolean) => void,
  get visible(): boolean {
    return switchState.visible;
  },
  set visible(visible: boolean) {
    switchState.visible = visible;
    this.listener(visible);
  },
};
