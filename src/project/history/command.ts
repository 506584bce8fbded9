import { OperationEventName, OperationSourceName, type OperationEventType, type OperationSourceType } from '@/platform';

/** The label of a step in the developer's log. */
export const operationName = (source: OperationSourceType, event: OperationEventType): string =>
  `${OperationSourceName[source]}-${OperationEventName[event]}`;
