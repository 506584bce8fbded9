/*
 * Plays the cloud storage of projects and of older files for signed-in users. Each request is
 * first tied to a user, then to a project or file of that user, and only then is anything changed.
 * Everything lives in memory, and each successful change writes both collections to the data
 * folder, from which they are read again at the next start. A device that sends content has to
 * send the sync time it last saw along with it: if the stored one is newer, the change is refused,
 * and otherwise the answer carries the new time for the next request.
 */
import { randomUUID } from 'node:crypto';
import type { Accounts } from './account';
import type { DataFolder } from './data-folder';
import { ServiceFailure, type ServiceSimulator, type SimulatedRequest } from './server';

/**
 * These codes go to the client within a ServiceFailure, so they are part of the protocol and can't
 * be renumbered freely.
 */
const NOT_THERE = 90001;
const SPACE_FULL = 90002;
const WRONG_FORM = 90004;
const NO_PERMISSION = 90005;
const OUT_OF_DATE = 90007;

/**
 * One entry in any of a project's three lists. Only its identity matters here, and all other
 * fields are stored and sent back unread.
 */
interface Part {
  canvasId?: string;
  id?: string;
  [field: string]: unknown;
}

/**
 * `project` is the client's own record and is kept as sent. Of its fields, this service relies on
 * `id`, `size`, `name`, `oldProjectId`, `canvasList` and a few more for the list.
 */
export interface StoredProject {
  cloudProjectId: string;
  owner: string;
  /** Seconds; grows with each change of the content. */
  cloudSyncTime: number;
  createTime: number;
  project: Record<string, any>;
  canvasList: Part[];
  processingParamsList: Part[];
  assetsList: Part[];
}

interface OldFile {
  id: string;
  owner: string;
  name: string;
  [field: string]: unknown;
}

const now = () => Math.floor(Date.now() / 1000);
/**
 * `canvasId` goes first, so that the parts of all three lists can be matched by the canvas they
 * belong to. A part with canvasId 'a' and id 'b' counts as 'a'.
 */
const idOf = (part: Part) => part.canvasId ?? part.id;
/**
 * Puts a part in the place of the one with the same identity, or at the end if there is none, so
 * the order of the others stays. Without a part the list is returned unchanged, which lets a
 * request leave out its parameters or assets. `with` makes a copy, so the old array isn't altered.
 */
const replacePart = (list: Part[], part?: Part): Part[] => {
  if (!part) return list;
  const at = list.findIndex(other => idOf(other) === idOf(part));
  return at < 0 ? [...list, part] : list.with(at, part);
};

/** My Space: the users' projects, and the files of the service before it. */
export class CloudProjects {
  readonly projects: Map<string, StoredProject>;
  #files: OldFile[];

  constructor(
    simulator: ServiceSimulator,
    private readonly data: DataFolder,
    private readonly accounts: Accounts,
    /** Bytes that each user has. */
    private readonly totalSize = 1024 ** 3,
  ) {
    // The file holds pairs of id and project, just what the Map constructor takes. At the first
    // start there is no file, and the map begins empty.
    this.projects = new Map(data.read<[string, StoredProject][]>('projects', []));
    this.#files = data.read<OldFile[]>('old-files', []);
    const path = '/kvx-cloud/v1/front';
    simulator
      .family('cloud', '/kvx-cloud/', '/v1/web/my/')
      .on('GET', `${path}/project`, request => this.list(request))
      .on('POST', `${path}/project`, request => this.create(request))
      .on('DELETE', `${path}/project`, request => {
        const { localProjectId } = request.body;
        if (!localProjectId) throw new ServiceFailure(WRONG_FORM, 'no project');
        // The client names its local id here, not the cloud's, so each of the user's projects with
        // that id goes. If none has it, the request still succeeds. `own` returns a new array, so
        // deleting from the map doesn't disturb the loop.
        for (const { cloudProjectId, project } of this.own(request))
          if (project.id === localProjectId) this.projects.delete(cloudProjectId);
        this.save();
      })
      .on('GET', `${path}/project/:id`, (request, { id }) => {
        // The owner is taken out and stays on the server. The service's own id and times are
        // spread after the client's record, so they win over older values that the record may
        // still contain, and the three lists end up beside `project`.
        const { owner: _, cloudProjectId, cloudSyncTime, createTime, project, ...parts } = this.find(request, id);
        return { project: { ...project, cloudProjectId, cloudSyncTime, createTime }, ...parts };
      })
      .on('PUT', `${path}/project/:id`, (request, { id }) => this.replace(request, id))
      .on('DELETE', `${path}/project/:id`, (request, { id }) => {
        this.projects.delete(this.find(request, id).cloudProjectId);
        this.save();
      })
      .on('PUT', `${path}/project/:id/canvas`, (request, { id }) => this.replaceCanvas(request, id))
      .on('DELETE', `${path}/project/:id/canvas`, (request, { id }) => this.deleteCanvases(request, id))
      .on('PUT', `${path}/project/name`, request => {
        // Changes the stored record directly and leaves the sync time as it is, so a new name
        // alone doesn't make another device's next upload out of date.
        this.find(request, request.body.cloudProjectId).project.name = request.body.name;
        this.save();
      })
      .on('GET', `${path}/space`, request => ({ totalSize: this.totalSize, usedSize: this.usedSize(request) }))
      .on('GET', `${path}/user-oldids`, request =>
        this.own(request).flatMap(({ project }) => project.oldProjectId ?? []),
      )
      .on('GET', '/v1/web/my/files', request => {
        const { uid } = accounts.userOf(request);
        return { list: this.#files.filter(({ owner }) => owner === uid) };
      })
      .on('PATCH', '/v1/web/my/file/:id/name', (request, { id }) => {
        this.findFile(request, id).name = request.body.name;
        this.save();
      })
      .on('DELETE', '/v1/web/my/file/:id', (request, { id }) => {
        const file = this.findFile(request, id);
        this.#files = this.#files.filter(other => other !== file);
        this.save();
      });
  }

  private own(request: SimulatedRequest): StoredProject[] {
    const { uid } = this.accounts.userOf(request);
    return [...this.projects.values()].filter(({ owner }) => owner === uid);
  }

  /**
   * Adds up the sizes that the clients have stated, since nothing is measured here. A missing or
   * unreadable size counts as 0 instead of turning the sum into NaN.
   */
  private usedSize(request: SimulatedRequest): number {
    return this.own(request).reduce((sum, { project }) => sum + (Number(project.size) || 0), 0);
  }

  /**
   * Tells a project that doesn't exist from one that belongs to somebody else, with a code for
   * each. `findFile` makes no such difference: another user's file is simply not there.
   */
  private find(request: SimulatedRequest, id: string): StoredProject {
    const { uid } = this.accounts.userOf(request);
    const found = this.projects.get(id);
    if (!found) throw new ServiceFailure(NOT_THERE, 'no such project');
    if (found.owner !== uid) throw new ServiceFailure(NO_PERMISSION, 'the project of another account');
    return found;
  }

  private findFile(request: SimulatedRequest, id: string): OldFile {
    const { uid } = this.accounts.userOf(request);
    const found = this.#files.find(file => file.id === id && file.owner === uid);
    if (!found) throw new ServiceFailure(NOT_THERE, 'no such file');
    return found;
  }

  private list(request: SimulatedRequest) {
    // A missing parameter is null, which Number turns into 0, and text turns into NaN. Both are
    // falsy, so page 1 and 20 entries apply below. Page 3 with 10 entries starts at (3 - 1) * 10 =
    // 20.
    const [current, pageSize] = [request.query.get('current'), request.query.get('pageSize')].map(Number);
    const own = this.own(request).sort((one, other) => other.cloudSyncTime - one.cloudSyncTime);
    const start = ((current || 1) - 1) * (pageSize || 20);
    const list = own.slice(start, start + (pageSize || 20)).map(({ cloudProjectId, cloudSyncTime, project }) => ({
      cloudProjectId,
      cloudSyncTime,
      name: project.name,
      cover: project.coverImage,
      fileSize: project.size,
      deviceInfo: project.deviceInfo,
      oldProjectId: project.oldProjectId,
    }));
    return { list, totalCount: own.length };
  }

  private create(request: SimulatedRequest) {
    const { uid } = this.accounts.userOf(request);
    const { project, canvasList, processingParamsList, assetsList } = request.body;
    if (!project || !Array.isArray(canvasList)) throw new ServiceFailure(WRONG_FORM, 'no project');
    this.checkSpace(request, 0);
    const cloudProjectId = randomUUID();
    const created: StoredProject = {
      cloudProjectId,
      owner: uid,
      cloudSyncTime: now(),
      createTime: now(),
      project,
      canvasList,
      processingParamsList: processingParamsList ?? [],
      assetsList: assetsList ?? [],
    };
    this.projects.set(cloudProjectId, created);
    return this.answer(created);
  }

  /** The project, once it is clear that the sender knows its last state. */
  private findToChange(request: SimulatedRequest, id: string): StoredProject {
    // The order counts: the body's project has to be there before its time is read, and the
    // simulated change has to come before the comparison. With both times at 100, the fault raises
    // the stored one to 101, and 100 < 101 is refused.
    const found = this.find(request, id);
    if (!request.body.project) throw new ServiceFailure(WRONG_FORM, 'no project');
    if (request.faults.has('changed')) this.changeElsewhere(found);
    // Equal times pass. A project sent without a time counts as 0 and is refused like a very old
    // one.
    if (Number(request.body.project.cloudSyncTime ?? 0) < found.cloudSyncTime)
      throw new ServiceFailure(OUT_OF_DATE, 'a newer version is there');
    this.checkSpace(request, Number(found.project.size) || 0);
    return found;
  }

  /** As if somebody had opened the project on another computer and given its first canvas a new name. */
  private changeElsewhere(found: StoredProject): void {
    found.cloudSyncTime++;
    const [first] = found.project.canvasList as { title: string }[];
    if (first) first.title += '*';
  }

  private replace(request: SimulatedRequest, id: string) {
    const found = this.findToChange(request, id);
    const { project, canvasList, processingParamsList, assetsList } = request.body;
    if (!Array.isArray(canvasList)) throw new ServiceFailure(WRONG_FORM, 'no canvases');
    const lists = { processingParamsList: processingParamsList ?? [], assetsList: assetsList ?? [] };
    // Writes into the stored object itself, so the map needs no new entry, and id, owner and
    // creation time survive.
    return this.answer(Object.assign(found, { project, canvasList, ...lists }), true);
  }

  private replaceCanvas(request: SimulatedRequest, id: string) {
    const found = this.findToChange(request, id);
    const { project, canvas, processingParams, assets } = request.body;
    if (!canvas) throw new ServiceFailure(WRONG_FORM, 'no canvas');
    // The record of the project is replaced as a whole, but of the lists only the parts for this
    // one canvas.
    found.project = project;
    found.canvasList = replacePart(found.canvasList, canvas);
    found.processingParamsList = replacePart(found.processingParamsList, processingParams);
    found.assetsList = replacePart(found.assetsList, assets);
    return this.answer(found, true);
  }

  private deleteCanvases(request: SimulatedRequest, id: string): void {
    const found = this.find(request, id);
    // One set of ids serves all three lists, so a canvas takes its parameters and assets with it.
    // Ids that aren't known do nothing.
    const ids = new Set<unknown>(request.body.ids);
    for (const name of ['canvasList', 'processingParamsList', 'assetsList'] as const)
      found[name] = found[name].filter(part => !ids.has(idOf(part)));
    this.save();
  }

  /**
   * `replaced` is the size of the content that is about to go, so that a project isn't counted
   * twice. With 1000 bytes in total, 900 used, 200 replaced and 350 sent, 900 - 200 + 350 - 1000 =
   * 50 bytes are too many. Exactly full is still allowed.
   */
  private checkSpace(request: SimulatedRequest, replaced: number): void {
    const size = Number(request.body.project.size) || 0;
    const exceedSize = this.usedSize(request) - replaced + size - this.totalSize;
    if (exceedSize <= 0 && !request.faults.has('full')) return;
    // If the fault forces the failure although there is room, the difference is not positive, so
    // the size of the project is told instead.
    const data = { exceedSize: exceedSize > 0 ? exceedSize : size, totalSize: this.totalSize };
    throw new ServiceFailure(SPACE_FULL, 'no room', data);
  }

  private answer(project: StoredProject, isChange = false) {
    // Two changes within the same second would otherwise get the same time. With 100 stored and
    // the clock still at 100, this gives 101, so a device that knows only 100 is noticed.
    if (isChange) project.cloudSyncTime = Math.max(now(), project.cloudSyncTime + 1);
    this.save();
    return { cloudProjectId: project.cloudProjectId, cloudSyncTime: project.cloudSyncTime };
  }

  private save(): void {
    // JSON has no maps, so the map is written as the list of pairs that the constructor reads.
    this.data.write('projects', [...this.projects]);
    this.data.write('old-files', this.#files);
  }
}
