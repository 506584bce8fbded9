import { processUnlock } from './release-handles';
import { serveTasks } from './serve-tasks';

serveTasks({ processUnlock });
