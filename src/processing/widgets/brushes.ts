import { useEventListener } from '@vueuse/core';
import { h } from 'vue';
import { labelText, SvgIcon } from '@/ui';

export interface Brush {
  value: string;
  label?: string;
  office?: boolean;
  /** Text key. */
  colorName?: string;
  colorGroup?: { color: string; name?: string }[];
  brushWidth?: number;
  brushId?: string;
}

export const DEFAULT_BRUSH = 'Office brush 1 black';
const OFFICE = 'Office brush';
const SLOT_LENGTH = 14;

export const isOfficeBrush = (value: string): boolean => value.startsWith(OFFICE);
/** Office pens lie in numbered slots. */
export const slotOf = (value: string): string => value.slice(0, SLOT_LENGTH);

/** What the pen manager, the fields and the colour menus of this page tell each other. */
export function onBrushMessage(handlers: Record<string, (data: any) => void>): void {
  useEventListener(window, 'message', ({ data, source }: MessageEvent) => {
    const isOurs = source === null || source === window;
    if (isOurs && Object.hasOwn(handlers, data?.type ?? '')) handlers[data.type](data.data);
  });
}

/** Below a list of pens. */
export const manageAction = (open?: () => void) => ({
  cmp: () =>
    h('button', { class: 'action-row', type: 'button', onClick: () => open?.() }, [
      h(SvgIcon, { name: 'ext-manger', size: '18px' }),
      labelText('device.calderpyke.pen_manger'),
    ]),
});
