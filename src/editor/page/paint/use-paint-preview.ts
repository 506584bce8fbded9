import { cloneDeep } from 'lodash-es';
import { onBeforeUnmount } from 'vue';
import { useEditorStore } from '@/project/stores/editor-store';
import type { UpdateStyle } from './use-fill-stroke-style';

/**
 * Colours that are only looked at leave no trace: what was shown while something was dragged or typed, and never taken,
 * goes with the panel.
 */
export function usePaintPreview(updateStyle: UpdateStyle, getIds: () => readonly string[]): UpdateStyle {
  let takeBack: (() => void) | undefined;

  function remember(): () => void {
    const { canvas } = useEditorStore();
    const ids = new Set(getIds());
    const before = (canvas?.getInteractiveElements() ?? [])
      .filter(({ id }) => ids.has(id))
      .map(element => ({ element, style: element.displayStyle }));
    return () => {
      const data = before.map(({ element, style }) => ({
        query: [element.id],
        attr: { ...cloneDeep(style), _setStyleMode: 'replace' },
      }));
      canvas?.updateMultiObjDisplayStyle({ data, needRecord: false });
      // It looks as before; now it also is as before.
      for (const { element, style } of before) element.displayStyle = style;
    };
  }

  onBeforeUnmount(() => takeBack?.());
  return (delta, options) => {
    if (options?.isPreview) takeBack ??= remember();
    else takeBack = undefined;
    updateStyle(delta, options);
  };
}
