import { nextTick, ref } from 'vue';
import { useEditorStore } from '@/project/stores/editor-store';
import { SheetType } from './nesting-settings';
import { useSmartComposingStore } from './smart-composing-store';

const TITLE = 'editor.v1_0.nesting';
/** The bar is full after ten seconds. */
const STEP = 100;

const isBusy = ref(false);

/** A nesting with its progress on the screen. It goes on when its panel closes, and only one runs at a time. */
export function useNestingRun() {
  const editor = useEditorStore();
  const store = useSmartComposingStore();

  /** Nothing after a cancel and after a failure that no text explains. */
  async function run(
    ids: string[],
    isPhotographed: boolean,
  ): Promise<{ ratio?: number } | { error: string } | undefined> {
    if (isBusy.value || !ids.length) return undefined;
    isBusy.value = true;
    let timer: ReturnType<typeof setInterval> | undefined;
    try {
      if (isPhotographed) {
        const { recognizePath, errKey } = await store.recognizeCustomRegion(store.config.forceUpdBg);
        store.config.regionsFile = recognizePath;
        if (!recognizePath) return errKey ? { error: errKey } : undefined;
      }
      let percent = 0;
      editor.progressDialogPercent(percent);
      editor.progressDialogVisible(true, () => void store.stopSmartComposing(), TITLE);
      timer = setInterval(() => editor.progressDialogPercent((percent = Math.min(100, percent + 1))), STEP);
      await nextTick();
      const regionsFile =
        isPhotographed && store.config.sheetType === SheetType.CUSTOMER ? store.config.regionsFile : '';
      const result = await store.startSmartComposing(ids, { ...store.config, regionsFile });
      return result === false ? { error: 'editor.v1_0.please_adjust_material' } : result;
    } catch (error) {
      console.error('=> nesting', error);
      return undefined;
    } finally {
      if (timer) {
        clearInterval(timer);
        editor.progressDialogVisible(false);
      }
      isBusy.value = false;
    }
  }

  return { isBusy, run };
}
