import type { FileType } from './view-events';

/** "noResponse": the project's page has crashed. A tab with an embedded web page has no status. */
export type TabStatus = 'loading' | 'loaded' | 'error' | 'isProcessing' | 'noResponse';

/** One open tab. Its view reports most of the fields. */
export interface TabRecord {
  /** The view's id, for a project also the project's. */
  id: string;
  key: string;
  /** A name, or the key of a text. */
  name: string;
  /** Path, web address or cloud id of the project; nothing for a new one. */
  url?: string;
  type?: FileType;
  source?: string;
  /** Has work that isn't in its file. Up to a second old, unless the page calls `flushProjectStatus`; false after a crash. */
  isChanged: boolean;
  status?: TabStatus;
  /** Read once by the new view: what it shall do first. */
  payload?: Record<string, any>;
  /** The machine that the project is for. */
  extId?: string;
  power?: string | number;
  /** Where its page prepares jobs: nobody else needs that folder. */
  jobFolder?: string;
  /** It counts as processing, but no job runs: a machine gets new firmware. */
  isUpdatingFirmware?: boolean;
}

/** What asks for a project tab. */
export interface TabRequest {
  /** JSON of `SerializedProject`; a request without it opens an empty project. */
  serializedUrl?: string;
  source?: string;
  type?: FileType;
  payload?: Record<string, any>;
  /** The id that the view shall have. */
  id?: string;
  /** Opens the project again even when a tab shows it already. */
  addNewTab?: boolean;
}

export interface SerializedProject {
  path?: string;
  name?: string;
  file?: unknown;
  cloudProjectId?: string;
}
