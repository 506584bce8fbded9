/** Between the host and the shell page, which holds the frames of all views and nothing else. */

export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface FrameState {
  id: string;
  url: string;
  bounds: Bounds;
  visible: boolean;
  /** Frames with a higher number lie above the others. */
  level: number;
  background: string;
}

export interface MenuItem {
  id: string;
  label: string;
  separator?: boolean;
}

export interface FilePicker {
  accept: string;
  multiple: boolean;
  folder: boolean;
}

export interface Question {
  title: string;
  text: string;
  /** The last one is the safe answer, which Escape gives too. */
  answers: string[];
}

/** What the host calls in the shell page. */
export interface ShellPage {
  setFrame(frame: FrameState): void;
  reloadFrame(id: string): void;
  removeFrame(id: string): void;
  focusFrame(id: string): void;
  /** Resolves with the chosen item's id, or null. */
  showMenu(x: number, y: number, items: MenuItem[]): Promise<string | null>;
  /** Resolves with the number of the chosen answer. */
  ask(question: Question): Promise<number>;
  /** Keeps the display awake while the window is open. */
  keepAwake(): void;
  /** Resolves with the number of chosen files, which `chosenFiles` holds then. */
  pickFiles(picker: FilePicker): Promise<number>;
  chosenFiles: File[];
  download(url: string, name: string): void;
}

declare class File {
  readonly name: string;
}

/** What the shell page tells the host. */
export type ShellPageMessage =
  | { type: 'ready'; size: { width: number; height: number }; workArea: Bounds }
  | { type: 'scale'; workArea: Bounds }
  | { type: 'resize'; size: { width: number; height: number } }
  | { type: 'loaded'; id: string }
  | { type: 'fullscreen'; on: boolean };

export const SHELL_ORIGIN = 'http://loomwork.localhost';
export const TELL_HOST = 'tellHost';
