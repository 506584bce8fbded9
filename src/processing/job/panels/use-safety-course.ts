import { useEventListener } from '@vueuse/core';
import { onMounted, ref } from 'vue';
import { useMessageStore } from '@/platform/message-store';
import { isFromUs } from '@/platform/message-senders';
import { getUserServiceBase } from '@/platform/services/environment';
import { useUserStore } from '@/project/stores/user-store';
import type { DeviceExtension } from '@/project/device-extension';

/** Whether the user has learnt to handle the machine. A page that this one shows may tell that it has just happened. */
export function useSafetyCourse(ext: () => DeviceExtension) {
  const user = useUserStore();
  const isComplete = ref(true);
  onMounted(async () => {
    // Without a user service nobody offers it.
    if (getUserServiceBase()) isComplete.value = await user.getLearningStatus(ext().machineType);
  });

  useEventListener(window, 'message', (event: MessageEvent) => {
    const { action, learningStatus } = event.data ?? {};
    if (action !== 'IsLearningComplete' || typeof learningStatus !== 'boolean' || !isFromUs(event)) return;
    if (!learningStatus) {
      ext().minimizeProcess();
      return;
    }
    // The link may have been pressed twice.
    if (isComplete.value) return;
    isComplete.value = true;
    localStorage.setItem('learningStatus', 'true');
    useMessageStore().pushMessage({ type: 'success', contentI18nKey: 'device.safety.login_learning_complete' });
  });
  return { isComplete, learn: () => void user.goHomeToLearning(ext().machineType) };
}
