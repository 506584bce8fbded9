export { CanvasRenderer } from './canvas-renderer';
