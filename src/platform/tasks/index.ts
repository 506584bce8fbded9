export { CalculateSteps } from './calculate-steps';
export { JobTask, type JobTaskOptions, type TaskPlatform } from './job-task';
export { taskManager } from './task-manager';
export type { TaskRecord } from '@/protocol/tasks';
