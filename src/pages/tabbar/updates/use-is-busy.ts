import { computed, ref } from 'vue';
import { commonViewManager, CommonViewScenes } from '@/platform/common-view-manager';
import { jobRuns } from '../messages/job-runs';
import { useGuideStore } from '../stores/guide-store';

/**
 * Whether an offer that nobody has asked for has to wait: a running job keeps its stop button, what the user has opened
 * stays in front, and a newcomer is led to the end.
 */
export function useIsBusy(own: CommonViewScenes) {
  const guide = useGuideStore();
  const hasOther = () => commonViewManager.openScenes.some(key => key !== own);
  const isOtherOpen = ref(hasOther());
  commonViewManager.$ev.on('toggle', () => (isOtherOpen.value = hasOther()));
  return computed(() => isOtherOpen.value || guide.hasFullScreenUI || jobRuns());
}
