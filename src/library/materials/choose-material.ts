import type { Material } from '@/protocol/materials';
import { useMessageStore } from '@/platform/message-store';
import { getUpdateKvxMaterialPara } from '@/platform/services/materials-service';
import { hasOnlineServices } from '@/platform/services/service-settings';
import { useMaterialStore } from './material-store';
import { WHOLE_RECORD } from './merge-materials';

/**
 * Takes a material for the canvas. What is known of it counts at once; when the service has newer values, they follow
 * with the list of materials.
 */
export async function chooseMaterial(id: number, found?: Material): Promise<void> {
  const materials = useMaterialStore();
  const local = materials.localMaterial.find(material => material.id === id);
  const known = local ?? found;
  if (local || id === 0) materials.updateMaterial(id);
  else if (found) materials.selectRecommendMaterial(found);
  if (id === 0 || !hasOnlineServices()) return;

  const { updatedAt, matrixUpdatedAt } = { ...WHOLE_RECORD, ...(local as Partial<typeof WHOLE_RECORD> | undefined) };
  const newer = await getUpdateKvxMaterialPara(id, { updatedAt, matrixUpdatedAt });
  if (newer && known) materials.importProjectMaterial([newer]);
  else if (newer) materials.selectRecommendMaterial(newer);
  else if (!known) useMessageStore().pushMessage({ type: 'error', contentI18nKey: 'announcement.network_error' });
}
