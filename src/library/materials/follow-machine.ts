import { watch } from 'vue';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { DATA_SOURCE_EVENTS } from '@/protocol/processing';
import { neighbours } from '@/project/neighbours';
import { t } from '@/texts';
import { useKvxDialog } from '@/ui';
import { useMaterialStore } from './material-store';

/** Tells the user what the machine says of materials. */
export function followMachine(): void {
  const store = useMaterialStore();

  /** A machine has found out what lies in it. */
  function offerMaterial(id: unknown): void {
    useKvxDialog().info({
      closable: false,
      closeOnEsc: false,
      maskClosable: false,
      showIcon: false,
      autoFocus: false,
      title: t('device.material.applyMaterial.title'),
      content: t('device.material.applyMaterial.content'),
      positiveText: t('device.material.applyMaterial.yes'),
      negativeText: t('device.material.applyMaterial.no'),
      positiveButtonProps: { type: 'default' },
      onPositiveClick: () => {
        if (store.localMaterial.some(material => material.id === id)) store.updateMaterial(id);
        else logger.error('extUpdateMaterial failed', id);
      },
      onNegativeClick: () => undefined,
    });
  }
  watch(
    () => neighbours.device.ext,
    (now, _, onCleanup) => {
      now?.on('UPDATE_MATERIAL', offerMaterial);
      onCleanup(() => now?.off('UPDATE_MATERIAL', offerMaterial));
    },
    { immediate: true },
  );

  const tellOfKnives = () =>
    useMessageStore().pushMessage({ type: 'warning', contentI18nKey: 'device.material.knife_combine_material_toast' });
  watch(
    () => neighbours.device.dataSource,
    (now, _, onCleanup) => {
      now?.on(DATA_SOURCE_EVENTS.KNIFE_COMBINE_MATERIAL_TOAST, tellOfKnives);
      onCleanup(() => now?.off(DATA_SOURCE_EVENTS.KNIFE_COMBINE_MATERIAL_TOAST, tellOfKnives));
    },
    { immediate: true },
  );
}
