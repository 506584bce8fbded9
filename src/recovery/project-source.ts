import type { CanvasRecord } from '@/canvas/formats/stored-canvas';
import type { FileType } from '@/protocol/view-events';

/** Somebody who is signed in. What is begun with it goes on with it, whoever signs in meanwhile. */
export interface Account {
  uid: string;
  token: string;
}

/** The open project, as its copy in the database needs it. */
export interface ProjectSource {
  readonly projectId: string;
  readonly fileType: FileType;
  readonly isLoading: boolean;
  readonly account: Account;
  /** In the editor's order, hidden ones included. */
  readonly canvasList: readonly { id: string; title: string; hidden: boolean }[];
  readonly currentCanvasId: string;
  readonly appVersion: string;
  readonly meta: readonly unknown[];
  /** The canvas as a project file would hold it now. Pictures and drawings in its table are files. */
  readCanvas(canvasId: string): Promise<CanvasRecord | undefined>;
  readProcessParams(canvasId: string): Record<string, any> | undefined;
  /** The device block without its data by canvas. */
  readDevice(): Record<string, any> | undefined;
}

const NOTHING: ProjectSource = {
  projectId: '',
  fileType: 'new',
  isLoading: false,
  account: { uid: '', token: '' },
  canvasList: [],
  currentCanvasId: '',
  appVersion: '0.0.0.0',
  meta: [],
  readCanvas: async () => undefined,
  readProcessParams: () => undefined,
  readDevice: () => undefined,
};

let source = NOTHING;

/** The project's stores hand themselves in when the page loads. */
export function provideProjectSource(given: ProjectSource): void {
  source = given;
}
export const projectSource = (): ProjectSource => source;
