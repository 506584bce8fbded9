type Hook = (data: unknown) => unknown;

export interface ImageDataHooks {
  saveImageData: Hook;
  loadImageData: Hook;
}

/**
 * Lets the page keep large pixel lists elsewhere. A hook that fails or answers nothing changes nothing; one that is missing
 * is an error at once.
 */
export function createImageDataStore({ saveImageData, loadImageData }: ImageDataHooks) {
  if (typeof saveImageData !== 'function' || typeof loadImageData !== 'function')
    throw new Error('saveImageData and loadImageData must be a function');
  const run = async (hook: Hook, name: string, data: unknown): Promise<unknown> => {
    try {
      const result = await hook(data);
      if (result) return result;
      console.error(`${name} must return a not empty value`);
    } catch (error) {
      console.error(error);
    }
    return data;
  };
  return {
    save: (data: ImageData) => run(saveImageData, 'saveImageDataFn', data),
    load: async (value: unknown) => (value instanceof ImageData ? value : run(loadImageData, 'loadImageDataFn', value)),
  };
}
