import { cloneDeep } from 'lodash-es';
import type { MessageHandlers } from '@/platform/event-manager';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { processingTasks as manager } from './instance';

/** What projects tell and ask of the jobs of all tabs. */
export const taskMessages: MessageHandlers = {
  [COMMON_VIEW_EVENT.GetProcessTaskInfo]: ({ data }) => manager.receiveProcessInfo(data),
  [COMMON_VIEW_EVENT.AddDTTask]: ({ data }) => manager.addTjTask(data),
  [COMMON_VIEW_EVENT.UpdateDTTasks]: ({ data }) => manager.updateTjTasks(data),
  [COMMON_VIEW_EVENT.GetTaskDetail]: ({ data }) => cloneDeep(manager.getTaskDetail(data)),
  [COMMON_VIEW_EVENT.GetLocalTasks]: () => cloneDeep(manager.GetLocalTasks()),
  [COMMON_VIEW_EVENT.GetHistoryTasks]: () => cloneDeep(manager.getHistoryTasks()),
};
