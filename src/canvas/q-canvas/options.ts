import type { CanvasPlugin, CanvasRendererLike, ViewportOptions } from '../contracts';
import type { AppConfig } from './canvas-app';

/** The vector editor's reports to the page. */
export interface VectorEditorLifeCycle {
  onStart?(): void;
  onAnchorTypeChange?(type: unknown): void;
  onAnchorAdd?(): void;
  onFusionNode?(): void;
  onExitVectorDraw?(): void;
  parseNode?(data: Record<string, unknown>): void;
}

export interface PointerInteractionConfig {
  multiSelect?: { enabled?: boolean };
  groupSelect?: { enabled?: boolean };
  hoverEnabled?: boolean;
  lockSelectEnabled?: boolean;
  accuratePointSelectEnabled?: boolean;
}

export interface CanvasOptions {
  /** The page's renderer. A canvas without one does everything but draw. */
  renderer?: CanvasRendererLike | null;
  appConfig?: AppConfig;
  viewportConfig: Partial<ViewportOptions> & { wheelOnView?: boolean; grid?: Record<string, unknown> };
  selectorConfig?: Record<string, unknown>;
  transformerConfig?: Record<string, unknown>;
  hitAreaConfig?: { enabled?: boolean; expansion?: { padding?: number } };
  textCurveConfig?: Record<string, unknown>;
  cursorConfig?: { name: string; url: string; style?: string }[];
  /** Name of the multi-select key, a member of `MULTI_SELECT_KEY`. */
  shortcutKeyConfig?: { multiSelectKey?: string };
  pointerInteractionConfig?: PointerInteractionConfig;
  vectorEditorConfig?: {
    enable?: boolean;
    lifeCycleConfig?: VectorEditorLifeCycle;
    /** While a long path is read: how far that is, and how to give it up. It ends with 100 percent. */
    onReading?(percent: number, leave?: () => void): void;
  };
  /** Finds a plug-in that the page supplies, of a device extension for example. */
  extConfig?: { getPlugin?(name: string): CanvasPlugin | null | undefined };
  [key: string]: unknown;
}
