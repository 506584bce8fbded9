import type { AppManager } from '../app-manager';
import type { HandlerTable } from '../request-server';

interface DialogFilter {
  name: string;
  extensions: string[];
}

export interface DialogOptions {
  title?: string;
  defaultPath?: string;
  filters?: DialogFilter[];
  properties?: string[];
}

const accepted = (filters: DialogFilter[] = []) => {
  const extensions = filters.flatMap(filter => filter.extensions);
  return extensions.includes('*') ? '' : extensions.map(extension => `.${extension}`).join(',');
};

export const dialogRequests = ({ shell }: AppManager): HandlerTable => ({
  async OPEN_FILE_DIALOG(_, { filters, properties = [] }: DialogOptions = {}) {
    const filePaths = await shell.pickFiles({
      accept: accepted(filters),
      multiple: properties.includes('multiSelections'),
      folder: properties.includes('openDirectory'),
    });
    return { canceled: filePaths.length === 0, filePaths };
  },
});
