import { defineStore } from 'pinia';
import { computed } from 'vue';
import { basename } from '@/platform/files/file-names';
import { KVX_PROJECT_EXT } from '@/protocol/processing';
import { FileType } from '@/protocol/view-events';
import { KVX_DEFAULT_NAME } from '../document/project-document';
import { tellTab } from '../tell-tab';
import { createProjectState } from './project/state';

/** What the tab's project is called, where it lies and how it is. Pages have it in `useProjectStore`. */
export const useProjectState = defineStore('projectState', () => {
  const state = createProjectState();
  const { projectID, path, fileType } = state;
  return {
    ...state,
    projectName: computed(() => {
      const name = basename(path.value || KVX_DEFAULT_NAME);
      return name.endsWith(KVX_PROJECT_EXT) ? name.slice(0, -KVX_PROJECT_EXT.length) : name;
    }),
    /** The tab bar follows. */
    setFileType(type: FileType = FileType.NEW): void {
      fileType.value = type || FileType.NEW;
      void tellTab({ id: projectID.value, type: fileType.value });
    },
  };
});
