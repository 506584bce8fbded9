import { watch } from 'vue';
import { QUERY_PROCESSING_PROGRESS_TYPE } from '@/protocol/processing';
import { machine } from '../machine';
import { useProcessingStore } from './processing-store';

/** Some machines don't tell how far they are: then the time that has passed says it. */
export function useSimulatedProgress(): void {
  const store = useProcessingStore();
  watch(
    () => store.currentTimeUse,
    timeUse => {
      const { ext } = machine;
      const { totalTime = -1 } = store.currentState;
      if (ext?.updateQueryProcessingProcessType !== QUERY_PROCESSING_PROGRESS_TYPE.SIMULATE || totalTime <= 0) return;
      const seconds = (timeUse ?? 0) / 1000;
      const passed = store.isShowCountTime ? totalTime - seconds : seconds;
      ext.updateReactiveData('processing.processingPercent', Number((passed / totalTime).toFixed(2)));
    },
  );
}
