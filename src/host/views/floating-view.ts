import type { Bounds } from '@/protocol/shell-page';
import type { Size } from './bounds';
import { PageView, type PageViewOptions, type ViewHost } from './page-view';

const RIGHT_MARGIN = 340 + 88;
const TOP_MARGIN = 40;

export interface FloatingBounds {
  x?: number;
  y?: number;
  /** Pixels, or a share of the main window such as "50%". */
  width?: number | string;
  height?: number | string;
}

export interface FloatingViewOptions extends Omit<PageViewOptions, 'initialBounds'> {
  initialBounds?: FloatingBounds;
  moveInParent?: boolean;
}

const resolveLength = (length: number | string | undefined, whole: number) => {
  if (typeof length === 'number') return length;
  const share = /^(\d+(?:\.\d+)?)%$/.exec(length ?? '');
  return share ? Math.round((Number(share[1]) / 100) * whole) : undefined;
};

/** Gives nothing unless both lengths can be resolved. */
export const resolveSize = ({ width, height }: FloatingBounds, content: Size): Size | undefined => {
  const size = { width: resolveLength(width, content.width), height: resolveLength(height, content.height) };
  return size.width && size.height ? (size as Size) : undefined;
};

const clamp = (value: number, low: number, high: number) => Math.max(low, Math.min(value, high));

export const besidePanel = (size: Size, content: Size): Bounds => ({
  ...size,
  x: clamp(content.width - RIGHT_MARGIN, 0, Math.max(0, content.width - size.width)),
  y: clamp(TOP_MARGIN, 0, Math.max(0, content.height - size.height)),
});

/** A frameless surface that floats over the views and keeps its place when the main window moves. */
export class FloatingView extends PageView {
  private readonly initialBounds: FloatingBounds;
  private readonly moveInParent: boolean;

  constructor(host: ViewHost, { initialBounds = {}, moveInParent = false, ...options }: FloatingViewOptions) {
    super(host, { layer: 'floating', ...options });
    this.initialBounds = initialBounds;
    this.moveInParent = moveInParent;
  }

  override init(): void {
    const content = this.host.shell.size;
    const size = resolveSize(this.initialBounds, content) ?? { width: 800, height: 600 };
    const { x = (content.width - size.width) / 2, y = (content.height - size.height) / 2 } = this.initialBounds;
    this.place({ ...size, x: Math.round(x), y: Math.round(y) });
  }

  override setBounds(_name?: string, bounds: Partial<Bounds> = {}): void {
    this.place({ ...this.bounds, ...bounds });
  }

  /** The main window has another size. */
  followParent(): void {
    if (!this.moveInParent) return;
    const content = this.host.shell.size;
    const { width, height } = this.isVisible ? this.bounds : this.latestBounds;
    const bounds = besidePanel(resolveSize(this.initialBounds, content) ?? { width, height }, content);
    if (this.isVisible) this.place(bounds);
    else this.latestBounds = bounds;
  }
}
