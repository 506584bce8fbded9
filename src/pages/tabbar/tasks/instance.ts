import { ProcessingTaskManager } from './processing-task-manager';

export const processingTasks = new ProcessingTaskManager();
