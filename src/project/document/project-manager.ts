import { toJson, getDeviceData, getExtension, getFormatProcessParams } from './build';
import { hasChanged } from './changes';
import { forgetDocument } from './opened-document';
import { readFile, renameFile, saveStringContent } from './project-file';

/** The document's functions under the names that the console and the packages of machines know. */
export const ProjectManager = {
  toJson,
  hasChanged,
  getDeviceData,
  getExtension,
  getFormatProcessParams,
  parse: readFile,
  rename: renameFile,
  saveStringContent,
  reset: forgetDocument,
};
