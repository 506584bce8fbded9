/*
 * Offers a package a view of the current project: its name and ids, the machine and user it
 * belongs to, and the stores behind them. Everything is a getter, so each access reads the present
 * state and destructuring takes a snapshot of it. The message and canvas parts compare their ids
 * with the ones given here.
 */
import { KVX_DEFAULT_NAME } from '@/project/document/project-document';
import { useOperationStore } from '@/project/history/operation-store';
import { neighbours } from '@/project/neighbours';
import { useEditorStore } from '@/project/stores/editor-store';
import { useProjectStore } from '@/project/stores/project-store';
import { useSettingStore } from '@/project/stores/setting-store';
import { useUserStore } from '@/project/stores/user-store';
import { useProjectGuideStore } from '../../guide/project-guide-store';

/** What the project is, and the stores that know it. */
export const project = {
  get version() {
    return useSettingStore().version;
  },
  get projectName(): string {
    // Both kinds of slash separate folders, so work\box.kvx and work/box.kvx both give box.kvx. An
    // empty path falls back to the default name.
    return (useProjectStore().path || KVX_DEFAULT_NAME).split(/[\\/]/).at(-1)!;
  },
  get projectId() {
    return useProjectStore().projectID;
  },
  /** Of the machine that it is worked on for. */
  get instanceId() {
    // Without a machine this is an empty string, so a message or backdrop that names an instance
    // doesn't match.
    return neighbours.device.currentInstanceId ?? '';
  },
  get canvasId() {
    return useEditorStore().currentId;
  },
  get canvasSelectedData() {
    return useEditorStore().selected;
  },
  get layerOrder() {
    return useEditorStore().layerOrder;
  },
  get userInfo() {
    return useUserStore().userInfo;
  },
  /** The material in the machine burns easily. */
  get isDangerousMaterial(): boolean {
    return Boolean(neighbours.materials.isDangerousMaterial);
  },
  get isBatchWizardOpen(): boolean {
    return Boolean(neighbours.dialogs.batchTemplateVisible);
  },

  get projectStore() {
    return useProjectStore();
  },
  get editorStore() {
    return useEditorStore();
  },
  get userStore() {
    return useUserStore();
  },
  get operationStore() {
    return useOperationStore();
  },
  get projectGuideStore() {
    return useProjectGuideStore();
  },
  get connectorStore() {
    return neighbours.device;
  },
  get materialStore() {
    return neighbours.materials;
  },
  get batchTemplateService() {
    return neighbours.batchTemplate;
  },
};
