export { CanvasRenderer, type CanvasRendererOptions, type ExtractOptions } from './canvas-renderer';
