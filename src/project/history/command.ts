import { OperationEventName, OperationSourceName } from '@/project/history/names';
import { type OperationEventType, type OperationSourceType } from '@/recovery/sync-names';

/** The label of a step in the developer's log. */
export const operationName = (source: OperationSourceType, event: OperationEventType): string =>
  `${OperationSourceName[source]}-${OperationEventName[event]}`;
