import type { OutlineHelper } from '@/workers/clients/outline';
import type { skPathBoolHelper, SkPathHelper } from '@/workers/clients/path-boolean';
import type { ClipperHelper } from '@/workers/clients/shapes';
import type { CenterTracingHelper, PathSimplifyHelper, PotraceHelper } from '@/workers/clients/tracing';

/** What is asked of the page's workers; the pages hand in how each client is made. */
interface WorkerClients {
  bool: skPathBoolHelper;
  clipper: Pick<ClipperHelper, 'scaleOffsetPoints' | 'area' | 'boolCalculate' | 'destroy'>;
  outline: Pick<OutlineHelper, 'genOutline' | 'destroy'>;
  potrace: Pick<PotraceHelper, 'convertToSvgPath' | 'combinedPath'>;
  skPath: Pick<SkPathHelper, 'id' | 'boolOp' | 'destroy'>;
  centerTracing: Pick<CenterTracingHelper, 'genCenterTrace'>;
  simplifyPath: Pick<PathSimplifyHelper, 'simplifyPath'>;
  /** Merge the changes of a project, for its copy and for its text. */
  actionSyncCloud: { appendTask(task: unknown): void; fetchCloudSyncUpdateInfo(): Promise<Map<string, unknown>> };
  projectCache: { fetchProjectCacheUpdateInfo(projectData: unknown, existingFiles: string[]): Promise<unknown> };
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
  static getBoolOpHelper(): skPathBoolHelper {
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
