import type { AddCallback } from '@/workers/worker-pool';

/** What the canvas asks of the page's workers; the pages hand in how each client is made. */
export interface BooleanClient {
  bool(request: { op: string; pathInfos: unknown[] }): {
    runTask(): Promise<{ dPath: string; fillRule: string }>;
    cancelTask(): void;
  };
}
export interface ClipperClient {
  scaleOffsetPoints(data: {
    pointsList: unknown[];
    options: { joinType?: unknown; endType?: unknown; pointScale: number; offsetScale: number; offset: number };
  }): Promise<any>;
  area(data: { points: unknown }): Promise<number>;
  boolCalculate(data: unknown): Promise<any>;
  destroy(): void;
}
export interface OutlineClient {
  genOutline(offset: number, options: unknown, info: unknown): Promise<string>;
  destroy(): void;
}
export interface TracingClient {
  convertToSvgPath(image: unknown, options?: unknown, addCallback?: AddCallback): Promise<any>;
  /** Puts the outlines of each colour that belong together into one path. */
  combinedPath<Item extends { path: unknown }>(items: Item[]): Promise<Item[]>;
}
export interface CenterTracingClient {
  genCenterTrace(images: unknown[], options?: unknown, progressCallback?: (progress: unknown) => void): Promise<any>;
}
export interface SkPathClient {
  readonly id: string;
  boolOp(data: unknown): Promise<{ dPath: string; fillRule: string } | null>;
  destroy(): void;
}

interface WorkerClients {
  bool: BooleanClient;
  clipper: ClipperClient;
  outline: OutlineClient;
  potrace: TracingClient;
  projectCache: any;
  actionSyncCloud: any;
  skPath: SkPathClient;
  centerTracing: CenterTracingClient;
  simplifyPath: any;
}

/** One client of each worker for the whole page, made when it is first asked for. */
export class WorkerManager {
  static #factories: { [Name in keyof WorkerClients]?: () => WorkerClients[Name] } = {};
  static #clients: Partial<WorkerClients> = {};

  static provide(factories: { [Name in keyof WorkerClients]?: () => WorkerClients[Name] }): void {
    Object.assign(this.#factories, factories);
  }

  static #make<Name extends keyof WorkerClients>(name: Name): WorkerClients[Name] {
    const factory = this.#factories[name];
    if (!factory) throw new Error(`The page offers no worker for "${name}".`);
    return factory();
  }

  static #get<Name extends keyof WorkerClients>(name: Name): WorkerClients[Name] {
    return (this.#clients[name] ??= this.#make(name)) as WorkerClients[Name];
  }

  static get boolHelper() {
    return this.#get('bool');
  }
  static get clipperWorker() {
    return this.#get('clipper');
  }
  static get outlineWorker() {
    return this.#get('outline');
  }
  static get potraceWorker() {
    return this.#get('potrace');
  }
  static get projectCacheWorker() {
    return this.#get('projectCache');
  }
  static get actionSyncCloudWorker() {
    return this.#get('actionSyncCloud');
  }
  static get skPathWorker() {
    return this.#get('skPath');
  }
  static get centerTracingWorker() {
    return this.#get('centerTracing');
  }
  static get simplifyPathWorker() {
    return this.#get('simplifyPath');
  }

  /** A client of the caller's own. */
  static getBoolOpHelper(): BooleanClient {
    return this.#make('bool');
  }

  static destroyClipperHelper(): void {
    this.#release('clipper');
  }
  static destroyOutlineHelper(): void {
    this.#release('outline');
  }
  /** With an id, only the client of that id. */
  static destroySkPathHelper(id?: string): void {
    if (id === undefined || this.#clients.skPath?.id === id) this.#release('skPath');
  }

  static #release(name: 'clipper' | 'outline' | 'skPath'): void {
    this.#clients[name]?.destroy();
    delete this.#clients[name];
  }
}
