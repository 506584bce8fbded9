/*
 * Keeps a flag that tells whether the project data of the device package holds lead lines. It
 * looks again when the package is replaced, when the package reports changed data, and when the
 * selection changes.
 */
import { shallowRef, watch } from 'vue';
import type { LeadLineEntry } from '@/protocol/lead-lines';
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';

/** Whether the canvas has lead lines. */
export function useHasLines() {
  const editor = useEditorStore();

  const hasLines = shallowRef(false);
  function look(): void {
    const data = neighbours.device.ext?.getCustomProjectData?.() as { tangentLineData?: LeadLineEntry[] } | undefined;
    // An entry whose own list is empty does not count.
    hasLines.value = Boolean(data?.tangentLineData?.some(({ tangentLineData }) => tangentLineData.length > 0));
  }
  watch(
    () => neighbours.device.ext,
    (ext, _before, onCleanup) => {
      look();
      ext?.on('CUSTOM_PROJECT_DATA_UPDATE', look);
      // Leaves the package this run has listened to, not the one that replaces it.
      onCleanup(() => ext?.off('CUSTOM_PROJECT_DATA_UPDATE', look));
    },
    { immediate: true },
  );
  watch(() => editor.selected, look);

  return { hasLines };
}
