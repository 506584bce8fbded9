/*
 * Builds the reactive state that the editor's action modules share, along with the shapes of the
 * values in it. createEditorState makes a new set of refs on each call, and modules such as the
 * SVG export and the thumbnails receive that set as a parameter, so they see each other's changes
 * through it. Plain ref values may be changed in place, while a shallowRef tells its watchers only
 * when a different object is assigned. The two factories for empty values therefore return a new
 * object each time.
 */
import { ref, shallowRef } from 'vue';
import type { GroupMap } from '@/canvas/contracts';
import { DISPLAY_VIEW_TYPE, EDIT_MODE, type SUB_EDIT_MODE } from '@/canvas/enums';
import type { ElementRecord } from '@/canvas/model/record';
import type { LayerEntry } from '@/canvas/q-canvas/config-manager';
import type { TreeNode } from '@/canvas/q-canvas/object-tree';
import { type createPromiseHandler } from '@/platform/async';
import { BACKGROUND_CONTEXT } from '@/project/editor-constants';
import { CountBy } from '../../count-by';

/**
 * Derived from the function itself, so a change to what createPromiseHandler returns reaches the
 * dialogs' types without an edit here.
 */
export type PromiseHandler<Value = unknown> = ReturnType<typeof createPromiseHandler<Value>>;

/** One canvas of the project as panels list it. A deleted one stays, hidden, for undo. */
export interface CanvasEntry {
  id: string;
  title: string;
  isHasCloseImg: boolean;
  hidden: boolean;
  groupData: GroupMap;
  layerData: Record<string, LayerEntry>;
  currentLayer: string;
}

export interface SelectionSummary {
  /** Grows with every change. */
  updateId: number;
  num: number;
  data: ElementRecord[];
  countByType: CountBy<ElementRecord>;
  groupNum: number;
  hasCompoundPath: boolean;
}

export interface CurrentState {
  scaled: number;
  enableCombine: boolean;
  hasBackground: boolean;
  enableUndo: boolean;
  enableRedo: boolean;
  isGroup: boolean;
  bitmapMask: string;
  selectedLength: number;
  groupNum: number;
  showRelief: boolean;
  /**
   * Lets further keys be set without declaring them. The price is that a misspelt name still
   * compiles and reads as any, so the compiler guards only the fields named above.
   */
  [key: string]: any;
}

export interface LayerRow extends LayerEntry {
  color: string;
}

export interface ElementThumbnail {
  id: string;
  /**
   * The promise is kept, not its result, so callers that ask while the picture is still being
   * drawn share one drawing. Vue leaves promises unwrapped even inside a deep ref, so awaiting it
   * works as usual.
   */
  data: Promise<string>;
  /**
   * A dirty entry stays in the record; it is replaced when its picture is next asked for.
   */
  dirty: boolean;
}

export interface CanvasThumbnail {
  id: string;
  data: string;
  dirty: boolean;
  /**
   * Carries no value: whoever waits for it has to read the picture from data afterwards.
   */
  promise?: Promise<void>;
}

export interface LowResolutionBitmap {
  id: string;
  dpi: number;
  thumbnail: string;
  width: number;
  height: number;
  base64: string;
  showMsg: boolean;
}

/**
 * A dialog whose answer some code awaits. The handler is null while no question has been put, so
 * it must be checked before it is settled.
 */
export interface ModalWithAnswer<Value = unknown> {
  visible: boolean;
  promiseHandler: PromiseHandler<Value> | null;
}

/** What a question's promise is rejected with when another takes its place. */
export const SUPERSEDED = 'canceled by a new call';

/**
 * Pass the number to go on from when clearing a selection, so that updateId doesn't fall back:
 * emptySelection(7) has num 0 and updateId 7, while a call without an argument starts at 0.
 */
export const emptySelection = (updateId = 0): SelectionSummary => ({
  updateId,
  num: 0,
  data: [],
  countByType: new CountBy<ElementRecord>([], 'type'),
  groupNum: 0,
  hasCompoundPath: false,
});

/**
 * The state before anything is drawn or selected, at scale 1. To change one field, assign a copy
 * with that field replaced, since the ref that holds this object is shallow.
 */
export const currentState = (): CurrentState => ({
  scaled: 1,
  enableCombine: false,
  hasBackground: false,
  enableUndo: false,
  enableRedo: false,
  isGroup: false,
  bitmapMask: '',
  selectedLength: 0,
  groupNum: 0,
  showRelief: false,
});

/** Large values are replaced as a whole, never changed in place: Vue doesn't look inside them. */
export const createEditorState = () => ({
  thumbnails: ref<Record<string, ElementThumbnail>>({}),
  canvasThumbnails: ref<Record<string, CanvasThumbnail>>({}),
  opMode: ref<string>(EDIT_MODE.SELECT),
  subOpMode: ref<SUB_EDIT_MODE | string | null>(null),
  subOpModeOtherData: ref<{
    mode?: string;
    formModeChanged?: boolean;
    isCutting?: boolean;
    [key: string]: any;
  } | null>(null),
  currentId: ref(''),
  canvasList: ref<CanvasEntry[]>([]),
  selected: shallowRef(emptySelection()),
  currentState: shallowRef(currentState()),
  insertGraphicVisible: ref(false),
  projectRenameData: ref({ visible: false, name: '' }),
  backgroundContext: ref(BACKGROUND_CONTEXT.HIDE),
  backgroundVisible: ref(true),
  outlineLoading: ref(false),
  outlineVisible: ref(false),
  backgroundImg: shallowRef<any>(null),
  backgroundBlob: shallowRef<Blob | null>(null),
  backgroundImgUrl: ref<string | null>(''),
  isMarking: ref(false),
  treeData: shallowRef<TreeNode[]>([]),
  treeDisplays: shallowRef<ElementRecord[]>([]),
  forceUpdateTreeOnce: ref(false),
  contextDisplayObjects: shallowRef<TreeNode[]>([]),
  layerListData: shallowRef<LayerRow[]>([]),
  exportSvgState: ref<'initial' | 'processing' | 'success' | 'fail'>('initial'),
  exportSvgModalVisible: ref<boolean>(),
  exportSvgAlertTextModalOptions: shallowRef<ModalWithAnswer>({ visible: false, promiseHandler: null }),
  boolOpTipsModalOptions: shallowRef<ModalWithAnswer>({ visible: false, promiseHandler: null }),
  fitSizeModal: shallowRef<ModalWithAnswer<boolean>>({ visible: false, promiseHandler: null }),
  imageProcessVisible: ref(false),
  imageTracingVisible: ref(false),
  scheduleTask: ref<{ taskID: string | number; category: string }>({ taskID: '', category: '' }),
  progressDialogOptions: shallowRef<{ title: string; visible: boolean; percent: number; cancelFunc?: () => void }>({
    title: '',
    visible: false,
    percent: 0,
  }),
  pathLoading: ref(false),
  currentViewType: ref<string>(DISPLAY_VIEW_TYPE.LASER),
  enhanceImageQueue: shallowRef<any>(null),
  aiFilterQueue: shallowRef<any>(null),
  enhanceAdviceModalVisible: ref(false),
  rulerGuideActive: ref(false),
  bitmapList: shallowRef<LowResolutionBitmap[]>([]),
});

/**
 * Follows createEditorState, so a ref added there is at once known to every function that takes
 * the state.
 */
export type EditorState = ReturnType<typeof createEditorState>;
