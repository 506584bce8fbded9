import type { MessageHandlers } from '@/platform/event-manager';
import { ALL_VIEW_EVENT, COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { useMaterialStore } from './material-store';

/** What projects ask of the list of materials, and what they tell it. */
export const materialMessages = (): MessageHandlers => {
  const materials = useMaterialStore();
  return {
    [COMMON_VIEW_EVENT.GetLocalMaterialDetail]: ({ data }) => materials.getLocalMaterialDetail(data.materialId),
    [COMMON_VIEW_EVENT.GetMaterialListByDeviceId]: ({ data }) =>
      materials.getMaterialListStringByDeviceId(data.deviceId),
    [COMMON_VIEW_EVENT.SetMaterialToFirst]: ({ data }) => materials.setMaterialToFirst(data.materialId),
    [COMMON_VIEW_EVENT.AddMaterialList]: ({ data }) =>
      materials.addMaterialList(data.materialListJsonStr, data.isFromFile),
    [COMMON_VIEW_EVENT.AddHiddenMaterialIds]: ({ data }) => materials.updateHiddenMaterialIds(data.materialIds),
    [COMMON_VIEW_EVENT.UpdateUsingMaterialIds]: ({ data }) => materials.updateUsingMaterialIds(data),
    [COMMON_VIEW_EVENT.GetUsingMaterialIds]: () => materials.getUsingMaterialIds(),
    [COMMON_VIEW_EVENT.UpdateUserCustomMaterial]: () => materials.updateUserCustomMaterial(),
    [COMMON_VIEW_EVENT.SetAutoApplyRecognition]: ({ data }) =>
      materials.setAutoApplyRecognition(data.autoApplyRecognition),
    [COMMON_VIEW_EVENT.GetAutoApplyRecognition]: () => materials.autoApplyRecognition,
    [COMMON_VIEW_EVENT.GetNetworkErrorAlreadyNotice]: () => materials.networkErrorAlreadyNotice,
    [COMMON_VIEW_EVENT.NetworkErrorAlreadyNoticed]: () => materials.updateNetworkErrorAlreadyNotice(true),
    // This page has told the others.
    [ALL_VIEW_EVENT.UpdateLocalMaterial]: () => undefined,
    [ALL_VIEW_EVENT.UpdateUsingMaterial]: () => undefined,
  };
};
