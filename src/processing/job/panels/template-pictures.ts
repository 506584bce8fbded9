/** Drawn pictures of batch templates, by id. They go with the list that shows them. */
const pictures = new Map<string, HTMLCanvasElement>();

export const getCanvas = (templateId: string): HTMLCanvasElement | undefined => pictures.get(templateId);
export const setCanvas = (templateId: string, canvas: HTMLCanvasElement): void => void pictures.set(templateId, canvas);
export const clearCanvas = (): void => pictures.clear();
