/** Drawn pictures of batch templates, by id. They go with the list that shows them. */
const canvasMap = new Map<string, HTMLCanvasElement>();

export const getCanvas = (templateId: string): HTMLCanvasElement | undefined => canvasMap.get(templateId);
export const setCanvas = (templateId: string, canvas: HTMLCanvasElement): void =>
  void canvasMap.set(templateId, canvas);
export const clearCanvas = (): void => canvasMap.clear();
