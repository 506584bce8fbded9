/*
 * Takes over a material that was chosen on an embedded web page. The choice is checked against the
 * connected machine, the full record is fetched, and only then does it enter the material store
 * and the page close. Each refusal and each success is both shown to the user and reported to
 * analytics.
 */
import { gtmSelectMaterialFromRiduVod } from '@/platform/analytics/editor-events';
import { useMessageStore } from '@/platform/message-store';
import { getUpdateKvxMaterialPara } from '@/platform/services/materials-service';
import { neighbours } from '@/project/neighbours';
import { useEmbedPageStore } from '@/project/stores/embed-page-store';
import type { TextKey } from '@/texts';
import { useMaterialStore } from './material-store';
import { WHOLE_RECORD } from './merge-materials';

/**
 * The data comes from a web page, so no field can be relied on and the product has to be compared
 * before use.
 */
interface Choice {
  deviceProductId?: string;
  materialId?: number | string;
}

/** A material that the user has chosen on a web page joins the list. */
export async function takeFromSite(choice: unknown): Promise<void> {
  const { deviceProductId, materialId } = (choice ?? {}) as Choice;
  const messages = useMessageStore();
  const refuse = (contentI18nKey: TextKey, msg: string) => {
    messages.pushMessage({ type: 'error', contentI18nKey });
    gtmSelectMaterialFromRiduVod({ result: 'fail', msg });
  };
  // A missing id and a different machine are refused in the same way, before any request is made.
  // The page stays open.
  if (!materialId || (neighbours.device.ext?.config?.productID ?? '') !== deviceProductId)
    return refuse('v2_3.failed_add_material', '机型不匹配');
  const record = await getUpdateKvxMaterialPara(String(materialId), WHOLE_RECORD);
  if (!record) return refuse('announcement.network_error', '获取材料详情失败');
  useMaterialStore().importProjectMaterial([record]);
  useEmbedPageStore().closeEmbedPage();
  messages.pushMessage({ type: 'success', contentI18nKey: 'v2_3.processing_module_processing' });
  gtmSelectMaterialFromRiduVod({ result: 'success' });
}
