// @vitest-environment happy-dom
import '@/project/testing/fake-host';
import '@/project/testing/database';
import { expect, it } from 'vitest';
import type { Contexts } from '@/devices/extension/contexts';
import { BatchTemplateService } from '@/library/batch/batch-template-service';
import { toContent } from '@/library/batch/data/contents';
import {
  createCell,
  withContent,
  type BatchCell,
  type BatchTable,
  type BatchVariable,
} from '@/library/batch/data/table';
import { IEntryType } from '@/library/batch/names';
import { useBatchTable } from '@/library/batch/wizard/use-batch-table';
import { addFeature } from '@/project/feature';
import { openEditor, rectangle } from '@/project/testing/open-editor';
import { changesEnd } from '@/project/stores/editor/pending-changes';
import { PROCESSING_EVENT } from '@/protocol/processing';
import { inRandomRounds, limitOf, type Random } from '../../tests/helpers/random';
import { type JobRow, RowJobs } from './row-jobs';

const variable = (id: string, type: BatchVariable['type']): BatchVariable => ({
  id,
  type,
  name: id,
  attr: { fitType: 'fit', align: 'center' },
  sourceData: { text: id },
});
const VARIABLES = [variable('name', 'TEXT'), variable('photo', 'BITMAP')];

/** A list of which less than half is left is another order. */
const FEWEST = 5;

/** Who has got a piece, or isn't to get one. Another order has a series of its own. */
interface Series {
  pieces: string[];
  passed: string[];
}
const newSeries = (): Series => ({ pieces: [], passed: [] });
const countOf = (list: readonly string[], name: string) => list.filter(other => other === name).length;

function shuffle<Item>(list: readonly Item[], random: Random): Item[] {
  return list
    .map(item => ({ item, place: random.next() }))
    .sort((one, other) => one.place - other.place)
    .map(({ item }) => item);
}

/** Whom photos show, by the ids of their files, which a project keeps, and by their contents, which rows share. */
const shownIn = new Map<string, string>();
const shownBy = new WeakMap<Blob, string>();
function guestOn({ value, currentFile }: BatchCell): string {
  const guest = shownIn.get(value) ?? shownBy.get(currentFile!)!;
  shownIn.set(value, guest);
  shownBy.set(currentFile!, guest);
  return guest;
}
const SIZE = { width: 1, height: 1 };
function photoOf(guest: string): Blob {
  const photo = toContent(new Blob([guest], { type: 'image/png' }))!;
  shownBy.set(photo, guest);
  return photo;
}

interface Job {
  id: string;
  name: string;
  series: Series;
  isBegun: boolean;
  isAnew: boolean;
}

interface Machine {
  jobs: RowJobs;
  job?: Job;
  /** All are to be made once more, until the first one is. */
  restarted?: { series: Series; before: Series };
}

/** Guests, a table of them, and two machines that make their badges, as somebody at work sees them. */
class Workshop {
  private readonly listed: Record<string, string> = {};
  /** By job. */
  private readonly rows = new Map<string, JobRow>();
  readonly machines: Machine[];
  /** Where somebody stands now. */
  private machine;
  private data = BatchTemplateService.batchTemplateData!;
  private table;
  private newest = 0;

  private series = newSeries();
  private before: Series[] = [];
  private undone: Series[] = [];
  readonly steps: string[] = [];

  constructor(
    private readonly random: Random,
    /** All have the same photo, or the same name. */
    private readonly differsBy: 'name' | 'photo',
  ) {
    const canvasId = this.data.canvasId;
    const deviceContext = {
      commonEventNames: {},
      postMessageToMain: async (_: string, id: string) => ({ currentStatus: this.listed[id] }),
    };
    const appContext = { batchTemplateService: BatchTemplateService, canvasId };
    const contexts = { appContext, deviceContext } as unknown as Contexts;
    const open = () => ({ jobs: new RowJobs(contexts, id => this.rows.get(id)) });
    this.machines = [open(), open()];
    [this.machine] = this.machines;
    for (const one of VARIABLES) this.data.addVar(one);
    this.data.setEntryType(IEntryType.BATCH_PROCESSING);
    this.data.recordTable(this.tableOf(Array.from({ length: 6 }, () => this.invent())));
    this.data.saveLastTableData();
    this.table = useBatchTable(this.data);
  }

  private get jobs(): RowJobs {
    return this.machine.jobs;
  }
  private get job(): Job | undefined {
    return this.machine.job;
  }
  private get isAtWork(): boolean {
    return this.machines.some(({ job }) => job);
  }

  private invent(): string {
    return `Guest ${++this.newest}`;
  }

  /** As a file gives it: all ids are new, and so are the photos. */
  private tableOf(names: readonly string[]): BatchTable {
    return new Map(
      names.map((guest, order) => {
        const [value, shown] = this.differsBy === 'name' ? [guest, 'a logo'] : ['Guest', guest];
        const photo = withContent(createCell(VARIABLES[1]), photoOf(shown), SIZE);
        guestOn(photo);
        return [crypto.randomUUID(), { order, data: [{ ...createCell(VARIABLES[0]), value }, photo] }];
      }),
    );
  }

  get names(): string[] {
    const rows = [...this.data.tableData.top!.values()];
    return rows.map(({ data: [name, photo] }) => (this.differsBy === 'name' ? name.value : guestOn(photo)));
  }
  private exchange(row: number): void {
    const [name, photo] = this.table.rows.value[row].cells;
    const guest = this.invent();
    if (this.differsBy === 'name') this.table.setText(name, row, guest);
    else this.table.setFile(photo, row, { content: photoOf(guest), size: SIZE });
    this.note();
  }
  /** Somebody new has the name of another row until it is written. */
  private get hasNamesakes(): boolean {
    return new Set(this.names).size < this.names.length;
  }
  private isMade(names = this.names): boolean[] {
    const left = [...this.series.pieces, ...this.series.passed];
    return names.map(name => left.includes(name) && left.splice(left.indexOf(name), 1).length > 0);
  }
  private get isComplete(): boolean {
    return this.isMade().every(Boolean);
  }

  /** The table has another state. */
  private note(series = this.series): void {
    this.before.push(this.series);
    this.undone = [];
    this.series = series;
  }

  // ---- pieces

  private async prepare(): Promise<void> {
    const templateId = this.jobs.takeNext();
    if (!templateId) return;
    const row = this.jobs.state.rows.find(known => known.templateId === templateId)!;
    const name = this.names[row.order];
    const isAnew = this.isComplete;
    const underWay = this.machines.filter(({ job }) => job?.series === this.series && job.name === name).length;
    const count = this.countMade(name) + underWay;
    if (!isAnew) expect(countOf(this.names, name), `${name} gets another piece`).toBeGreaterThan(count);
    const id = `job ${crypto.randomUUID()}`;
    this.rows.set(id, this.jobs.describe(templateId, this.data.canvasId));
    this.jobs.send(id);
    this.machine.job = { id, name, series: this.series, isBegun: false, isAnew };
    this.steps.push(`  (${name})`);
  }
  private begin(): void {
    const { job } = this;
    if (!job) return;
    this.listed[job.id] = PROCESSING_EVENT.START_PROCESS;
    this.jobs.begin(job.id);
    this.jobs.endSending();
    this.jobs.follow(job.id);
    job.isBegun = true;
    this.machine.restarted = undefined;
    if (job.isAnew) Object.assign(job.series, newSeries());
  }
  private async end(isFinished: boolean): Promise<void> {
    const { job } = this;
    this.machine.job = undefined;
    if (!job) return;
    if (!job.isBegun) return this.jobs.endSending();
    this.listed[job.id] = isFinished ? PROCESSING_EVENT.FINISH_PROCESS : PROCESSING_EVENT.CANCEL_PROCESS;
    this.jobs.follow('');
    if (isFinished) {
      this.jobs.finish(job.id);
      job.series.pieces.push(job.name);
    }
    await this.jobs.refresh();
  }
  private countMade(name: string): number {
    return countOf([...this.series.pieces, ...this.series.passed], name);
  }

  // ---- what people do

  private readonly ways: Record<string, () => unknown> = {
    prepare: () => (this.job ? undefined : this.prepare()),
    begin: () => (this.job && !this.job.isBegun ? this.begin() : undefined),
    finish: () => this.end(true),
    'call off': () => this.end(false),
    'make some': async () => {
      if (this.job) await this.end(true);
      for (let count = this.random.below(4); count >= 0 && !this.isComplete; count--) {
        await this.prepare();
        this.begin();
        await this.end(true);
      }
    },
    'start again': () => {
      if (this.isAtWork || !this.jobs.finished) return;
      this.jobs.restart();
      this.machine.restarted = { series: this.series, before: { ...this.series } };
      Object.assign(this.series, newSeries());
    },
    'take back': () => {
      if (this.isAtWork || !this.jobs.canTakeBack) return;
      this.jobs.takeBack();
      const { restarted } = this.machine;
      this.machine.restarted = undefined;
      if (!restarted) this.series.passed = this.series.passed.filter(name => !this.names.includes(name));
      else {
        const { series, before } = restarted;
        const since = series.passed.filter(name => !before.pieces.includes(name));
        series.pieces = [...before.pieces, ...series.pieces];
        series.passed = [...new Set([...before.passed, ...since])];
      }
    },
    skip: () => {
      const row = this.jobs.next;
      if (this.isAtWork || !row || this.isComplete) return;
      this.jobs.pass(row.order);
      this.series.passed = [...this.series.passed, this.names[row.order]];
      this.steps.push(`  (${this.names[row.order]})`);
    },

    'mend a name': () => {
      this.exchange(this.random.below(this.names.length));
    },
    'add a guest': () => {
      if (!this.table.canAdd.value) return;
      this.table.add();
      this.note();
      this.exchange(this.names.length - 1);
    },
    'delete a guest': () => {
      if (this.names.length <= FEWEST) return;
      this.table.select(this.random.below(this.names.length));
      this.table.remove();
      this.note();
    },
    undo: () => {
      if (!this.data.canUndo) return;
      this.data.undoTable();
      this.undone.push(this.series);
      this.series = this.before.pop()!;
      if (this.hasNamesakes) this.ways.undo();
    },
    redo: () => {
      if (!this.data.canRedo) return;
      this.data.redoTable();
      this.before.push(this.series);
      this.series = this.undone.pop()!;
      if (this.hasNamesakes) this.ways.redo();
    },

    'read the list': () => this.read(this.mended()),
    'read another list, then the right one': async () => {
      if (this.isComplete) return;
      const [names, { series }] = [this.mended(), this];
      await this.data.replaceTable(this.tableOf(Array.from({ length: 5 }, () => this.invent())));
      this.note(newSeries());
      // Perhaps it's noticed the next day.
      if (this.random.chance(0.3)) await this.ways['save and open']();
      await this.data.replaceTable(this.tableOf(names));
      this.note(series);
    },
    'paste the list': async () => {
      const names = this.differsBy === 'name' ? this.mended() : this.names.map(() => 'Guest');
      if (this.isComplete || names.length < this.names.length) return;
      this.table.select(0, 0);
      this.table.paste(names.map(name => [name]));
      this.note();
      await changesEnd();
    },
    'paste the last names': async () => {
      if (this.differsBy === 'photo') return;
      const from = this.names.length - 2;
      this.table.select(from, 0);
      this.table.paste([this.invent(), this.invent(), this.invent()].map(name => [name]));
      this.note();
      await changesEnd();
    },

    'close the wizard and open it': () => {
      this.data.saveLastTableData();
      [this.before, this.undone] = [[], []];
      this.table = useBatchTable(this.data);
    },
    'save and open': async () => {
      if (this.isAtWork) return;
      const { canvasId } = this.data;
      const batchData = JSON.parse(JSON.stringify(await BatchTemplateService.getSaveData()));
      BatchTemplateService.delBatchTemplateData();
      await BatchTemplateService.setImportBatchData([{ id: canvasId, batchData } as never]);
      this.data = BatchTemplateService.batchTemplateData!;
      this.data.setEntryType(IEntryType.BATCH_PROCESSING);
      [this.before, this.undone] = [[], []];
      for (const machine of this.machines) machine.restarted = machine.jobs.state.restarted = undefined;
      this.table = useBatchTable(this.data);
    },
  };

  /** The same order, with a change or two. */
  private mended(): string[] {
    let names = [...this.names];
    if (names.length > FEWEST && this.random.chance(0.3)) names = names.toSpliced(this.random.below(names.length), 1);
    if (this.isComplete || this.random.chance()) names.push(this.invent());
    return this.random.chance() ? shuffle(names, this.random) : names;
  }
  private async read(names: readonly string[]): Promise<void> {
    await this.data.replaceTable(this.tableOf(names));
    this.note();
  }

  async step(): Promise<void> {
    this.machine = this.random.pick(this.machines);
    this.jobs.takeNext();
    const way = this.random.pick(Object.keys(this.ways));
    this.steps.push(way);
    await this.ways[way]();
    this.jobs.takeNext();
    this.check();
  }

  private check(): void {
    const { rows } = this.jobs.state;
    expect(rows.map(({ order }) => order)).toEqual(this.names.map((_, order) => order));
    const seen = (order: number) => Boolean(rows[order].job?.isFinished);
    const shown = this.names.map((name, order) => `${name}${seen(order) ? ' has a piece' : ''}`);
    const isMade = this.isMade();
    const known = this.names.map((name, order) => `${name}${isMade[order] ? ' has a piece' : ''}`);
    expect(shown.toSorted()).toEqual(known.toSorted());
  }
}

const title = 'makes each guest one piece, whatever happens to the list: each has another %s';
it.each(['name', 'photo'] as const)(title, { timeout: limitOf() }, async differsBy => {
  await inRandomRounds({ rounds: 60 }, async random => {
    const editor = await openEditor();
    addFeature({ services: { batchTemplate: BatchTemplateService } });
    editor.canvas!.importDisplayJSON(
      VARIABLES.map(({ id }) => rectangle(id)),
      { createNewID: false },
    );
    const workshop = new Workshop(random, differsBy);
    try {
      for (let count = 0; count < 25; count++) await workshop.step();
    } catch (error) {
      throw new Error(`${workshop.steps.join('\n')}\n${(error as Error).message}`, { cause: error });
    } finally {
      for (const { jobs } of workshop.machines) {
        jobs.follow('');
        jobs.endSending();
      }
      BatchTemplateService.delBatchTemplateData();
    }
  });
});
