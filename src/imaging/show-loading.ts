import { untilReady } from '@/canvas/model/element-utilities';
import { useMessageStore } from '@/platform/message-store';
import { useEditorStore } from '@/project/stores/editor-store';

const KEY = 'imageEffect';
/** What takes less isn't noticed. */
const PATIENCE = 300;
let latest = 0;

/** Says that an effect on the selected pictures is on its way, when it takes long. */
export async function showLoading(): Promise<void> {
  const messages = useMessageStore();
  const own = ++latest;
  const notice = { key: KEY, type: 'loading', contentI18nKey: 'editor.bitmap_effect.loading' } as const;
  const timer = setTimeout(() => messages.pushMessage({ ...notice, options: { duration: 0 } }), PATIENCE);
  await untilReady(useEditorStore().canvas?.selected ?? []);
  clearTimeout(timer);
  if (own === latest) messages.destroyMessage({ key: KEY, immediateClose: true });
}
