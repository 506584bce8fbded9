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
  /** Gets no keys, no focus and no clicks. */
  inert: boolean;
  background: string;
  /** The part of it that is there, as a CSS shape; the rest belongs to what lies behind it. */
  shape?: string;
}

/** What the pages of views may use of the browser. */
export const FRAME_PERMISSIONS =
  'clipboard-read; clipboard-write; fullscreen; camera; microphone; local-fonts; gamepad';

/** A hidden frame keeps running, so it is never taken out of the page's layout. */
export const frameStyle = ({
  bounds: { x, y, width, height },
  visible,
  level,
  background,
  shape,
}: FrameState): string =>
  `left:${x}px;top:${y}px;width:${width}px;height:${height}px;z-index:${level};background:${background};` +
  `visibility:${visible && height > 0 ? 'visible' : 'hidden'}` +
  (shape ? `;clip-path:${shape}` : '');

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
  /** Sends the page's first message again, for a host that came too late to hear it. */
  greet(): void;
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
  /** The window is no longer minimised. */
  | { type: 'restored' }
  | { type: 'fullscreen'; on: boolean };

export const SHELL_ORIGIN = 'http://loomwork.localhost';
export const TELL_HOST = 'tellHost';
