import { QCanvasManager } from '@/project/canvases/registry';
import { MockupService } from './preview';

let service: MockupService | undefined;

/** The one preview of the project, on its tool canvas. */
export function getMockupService(): MockupService {
  if (!service) {
    service = new MockupService();
    service.register(QCanvasManager.toolCanvas);
  }
  return service;
}
