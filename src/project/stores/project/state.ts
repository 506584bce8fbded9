/*
 * Creates the reactive fields of a project store, a fresh set with each call, together with the
 * shape of the question that its dialog shows.
 */
import { ref, shallowRef } from 'vue';
import { PROJECT_STATUS } from '@/project/editor-constants';
import { FileType } from '@/protocol/view-events';
import type { TextKey, TextValues } from '@/texts';
import { KVX_DEFAULT_NAME } from '../../document/project-document';
import type { OpenFailure } from '../../open/why-not-opened';

/** The question of the dialog `ConfirmSave`; its texts are keys. */
export interface ConfirmComp {
  /**
   * The one required field: `{ show: false }` is a complete question, and the state starts with
   * it.
   */
  show: boolean;
  title?: TextKey;
  content?: TextKey;
  contentValues?: TextValues;
  positiveText?: TextKey;
  negativeText?: TextKey;
  disabledCloseOnEsc?: boolean;
  hiddenCloseIcon?: boolean;
  confirm?: { yes?: () => void; no?: () => void; cancel?: () => void };
}

/**
 * `confirmComp` and `openFailure` are shallow: replace the whole value, because writing to a field
 * inside, such as `show`, updates no watcher.
 */
export const createProjectState = () => ({
  requireUpdateVisible: ref(false),
  showMaxCanvasModal: ref(false),
  showUnsupportedDisplayModal: ref(false),
  projectID: ref(''),
  /** Only a name as long as there is no file: `hasPlace` in `document/own-file` tells. */
  path: ref(KVX_DEFAULT_NAME),
  isProjectFileError: ref(false),
  openFailure: shallowRef<OpenFailure>(),
  status: ref<PROJECT_STATUS>(PROJECT_STATUS.DEFAULT),
  confirmComp: shallowRef<ConfirmComp>({ show: false }),
  readCacheFail: ref(false),
  projectPower: ref<number | number[]>(0),
  projectLoading: ref(false),
  fileType: ref<FileType>(FileType.NEW),
});
