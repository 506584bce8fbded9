import { isGroupTag } from '@/canvas/grouping';
import type { ElementRecord } from '@/canvas/model/record';
import { commands, runCommand, type CommandId } from '@/editor/commands';
import { FontSource } from '@/fonts/types';
import { fontManager } from '@/project/fonts';
import { useOperationStore } from '@/project/history/operation-store';
import { keepWork } from '@/project/keep-work';
import { useCanvasStorage } from '@/recovery/canvas-storage';
import { useProjectStorage } from '@/recovery/project-storage';
import { useProjectStore } from '@/project/stores/project-store';
import { valuesInForce } from '@/protocol/element-parameters';
import { visibleCanvases } from '@/project/document/live-document';
import { QCanvasManager } from '@/project/canvases/registry';
import { toAddress } from '../../../tests/helpers/png';
import { MACHINES, settle } from './project-with-machines';
import { openWholeProject, PROJECT_FILE, type WholeProject } from './whole-project';

const FONT = { fontFamily: 'Lato', fontSubfamily: 'Regular', fontSource: FontSource.BUILD_IN, fontSize: 30 };
const LAYER = { layerTag: '#00befe', layerColor: '#00befe' };
const cut = (id: string, x: number, y: number, dPath: string): ElementRecord => ({
  ...LAYER,
  id,
  type: 'PATH',
  x,
  y,
  dPath,
});

const inkOf = (color: number): ElementRecord => ({ fill: { visible: true, color }, stroke: { visible: false } });

/** Black where an F is: it looks different whichever way it is turned or mirrored. Around it lies white, or nothing. */
function letterF(alpha = 255): string {
  const [width, height] = [20, 30];
  const data = new Uint8ClampedArray(width * height * 4).fill(255).map((value, at) => (at % 4 === 3 ? alpha : value));
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++)
      if (x < 3 || y < 4 || (y >= 12 && y < 16 && x < 12)) data.set([0, 0, 0, 255], (y * width + x) * 4);
  return toAddress({ width, height, data });
}

export interface Start {
  machine: (typeof MACHINES)[number];
  drawing: () => ElementRecord[];
  /** Ways of processing that somebody has chosen, by element. */
  types?: Record<string, string>;
}

export const STARTS: Record<string, Start> = {
  'a tag with a hole, a word and a photo': {
    machine: MACHINES[0],
    drawing: () => [
      cut('tag', 40, 40, 'M3 0H57L60 3V27L57 30H3L0 27V3ZM5 13V17H9V13Z'),
      { ...LAYER, id: 'word', type: 'TEXT', text: 'Ad', x: 52, y: 46, style: FONT },
      {
        ...LAYER,
        ...{ id: 'photo', type: 'BITMAP', base64: letterF(), x: 82, y: 45, width: 12, height: 18 },
        ...{ originWidth: 20, originHeight: 30, scale: { x: 0.6, y: 0.6 } },
      },
    ],
    types: { tag: 'VECTOR_CUTTING', word: 'FILL_VECTOR_ENGRAVING' },
  },
  'the side of a box, on the cutter': {
    machine: MACHINES[2],
    drawing: () => [
      cut('side', 50, 50, 'M0 0H20V4H40V0H60V40H40V36H20V40H0Z'),
      cut('slot', 60, 66, 'M0 0H15V4H0Z'),
      { ...LAYER, id: 'round', type: 'CIRCLE', x: 90, y: 62, width: 10, height: 10 },
    ],
  },
  'a photo as a negative, and a name': {
    machine: MACHINES[0],
    drawing: () => [
      {
        ...LAYER,
        ...{ id: 'photo', type: 'BITMAP', base64: letterF(), x: 42, y: 45, width: 24, height: 36, colorInverted: true },
        ...{ originWidth: 20, originHeight: 30, scale: { x: 1.2, y: 1.2 } },
      },
      { ...LAYER, id: 'word', type: 'TEXT', text: 'Ad', x: 72, y: 46, style: FONT },
    ],
  },
  'a photo and a window over it': {
    machine: MACHINES[0],
    drawing: () => [
      {
        ...LAYER,
        ...{ id: 'photo', type: 'BITMAP', base64: letterF(), x: 42, y: 45, width: 20, height: 30 },
        ...{ originWidth: 20, originHeight: 30 },
      },
      { ...LAYER, id: 'window', type: 'CIRCLE', x: 38, y: 42, width: 16, height: 16 },
    ],
    types: { window: 'VECTOR_ENGRAVING' },
  },
  'two squares that touch': {
    machine: MACHINES[0],
    drawing: () => [cut('left', 60, 60, 'M0 0H20V20H0Z'), cut('right', 80, 60, 'M0 0H20V20H0Z')],
    types: { left: 'VECTOR_CUTTING', right: 'VECTOR_CUTTING' },
  },
  'a plate and the lines that divide it, on the cutter': {
    machine: MACHINES[2],
    drawing: () => [
      cut('plate', 50, 50, 'M0 0H60V30H0Z'),
      cut('across', 50, 60, 'M0 0H60'),
      cut('down', 80, 60, 'M0 0V20'),
      cut('eye', 90, 66, 'M0 0H6V6H0Z'),
    ],
  },
  'a sign, a word and a photo, on the printer': {
    machine: MACHINES[3],
    drawing: () => [
      { ...cut('sign', 40, 40, 'M0 0H24V6H8V20H0Z'), ...inkOf(0xd02020) },
      { ...LAYER, id: 'word', type: 'TEXT', text: 'Ad', x: 70, y: 42, style: FONT, ...inkOf(0x2040d0) },
      {
        ...LAYER,
        ...{ id: 'photo', type: 'BITMAP', base64: letterF(0), x: 92, y: 40, width: 20, height: 30 },
        ...{ originWidth: 20, originHeight: 30 },
      },
    ],
  },
};

type Kind = 'shape' | 'text' | 'photo' | 'vector';
const KINDS: Record<Kind, (type: string) => boolean> = {
  shape: type => type !== 'BITMAP' && type !== 'TEXT',
  text: type => type === 'TEXT',
  photo: type => type === 'BITMAP',
  vector: type => type !== 'BITMAP',
};

/** Made anew each time, or the same in other words. */
const NOT_SEEN = ['charJSONs', 'localSkew', 'zOrder'];

/** There is nothing that this could be done with, or its button is grey. */
export class NotOffered extends Error {}

/** Presses what the page offers, one thing after another. */
export class SomeoneAtWork {
  project!: WholeProject;

  constructor(readonly start: Start) {}

  get editor() {
    return this.project.editor;
  }
  get canvas() {
    return this.editor.canvas!;
  }
  get elements() {
    return this.canvas.getInteractiveElements();
  }

  async begin(): Promise<this> {
    const { machine, drawing, types = {} } = this.start;
    this.project = await openWholeProject();
    // Only a project that is listed has a copy.
    await useProjectStorage().handleCreateProject({ id: useProjectStore().projectID, name: 'Plan' });
    await useProjectStorage().handleUpdateDevice();
    await useCanvasStorage().handleCreateCanvas(this.editor.canvasList[0], true);
    if (machine !== MACHINES[0]) await this.project.changeMachine(machine);
    const records = drawing();
    await fontManager().preloadFontAndGlyphsForObjs(records);
    this.canvas.importDisplayJSON(records, { createNewID: false });
    await this.rest();
    for (const [id, type] of Object.entries(types)) {
      this.canvas.selectSpecDisplays([id]);
      await this.rest();
      this.project.forms.elementDataHandler('processingType', type);
    }
    await this.rest();
    useOperationStore().clearOperationHistory();
    this.canvas.updateInitLog();
    return this;
  }

  /** Until the page has followed, fonts and workers included. */
  async rest(): Promise<void> {
    await settle();
    await this.editor.changesEnd();
    for (const { id } of visibleCanvases())
      await Promise.all(
        QCanvasManager.getCanvas(id)!
          .getInteractiveElements()
          .map(one => one.whenReady?.()),
      );
    await settle();
  }

  /** All that is drawn and how it will be made, to a ten-thousandth. */
  look(): string {
    const { source } = this.project;
    const canvases = visibleCanvases().map(({ id }) => {
      const { displays } = QCanvasManager.getCanvas(id)!.exportCanvasProjectJSON();
      const { mode, data, displays: records = {} } = source.data[id] ?? {};
      const settings = displays.map(one => {
        const record = records[one.id!];
        return record && { type: record.processingType, isIgnored: record.processIgnore, ...valuesInForce(record) };
      });
      // Photos have no outline that could be filled.
      const seen = displays.map(one => (one.type === 'BITMAP' ? { ...one, isFill: undefined } : one));
      return { id, displays: seen, settings, mode, material: data?.material as unknown };
    });
    const groups: unknown[] = [];
    return JSON.stringify(canvases, (name, value: unknown) => {
      if (typeof value === 'number') return Math.round(value * 1e4) / 1e4 + 0;
      // Names of groups are made anew each time.
      if (NOT_SEEN.includes(name)) return undefined;
      if (name !== 'groupTag') return value;
      if (!isGroupTag(value as string)) return undefined;
      if (!groups.includes(value)) groups.push(value);
      return groups.indexOf(value);
    });
  }

  /** Ends the page, and opens the project anew from its file or from the copy that a crash has left. */
  async reopen(type: 'local' | 'cache'): Promise<void> {
    const projectId = useProjectStore().projectID;
    if (type === 'local') await useProjectStore().projectSave(true);
    else await keepWork();
    this.project.close();
    const id = type === 'local' ? 'next' : projectId;
    this.project = await openWholeProject(id, false);
    if (type === 'local') await useProjectStorage().handleCreateProject({ id, name: 'Plan' });
    const openedFile = { name: 'plan.kvx', path: PROJECT_FILE, file: PROJECT_FILE };
    await useProjectStore().projectRender({ type, projectId: id, openedFile });
    await this.rest();
  }

  async press(id: CommandId): Promise<void> {
    const { visible, enabled } = commands[id as keyof typeof commands]!;
    if (visible?.() === false || enabled?.() === false) throw new NotOffered(id);
    await runCommand(id, 'button');
  }

  /** The first `most` of a kind; all that there is without one. */
  async choose(kind?: Kind, { least = 1, most = Infinity } = {}): Promise<string[]> {
    const ids = this.elements
      .filter(({ type, visible }) => visible && (!kind || KINDS[kind](type)))
      .slice(0, most)
      .map(({ id }) => id);
    if (ids.length < least) throw new NotOffered(kind);
    this.canvas.selectSpecDisplays(ids);
    await this.rest();
    return this.canvas.selected.map(({ id }) => id);
  }

  /** What doesn't fit on its sheet isn't made. */
  isBeside(): boolean {
    const { worldWidth, worldHeight } = this.canvas.viewport;
    return this.elements.some(element => {
      const { x, y, width, height } = this.canvas.getRealBoundsOf(element);
      return x < 0 || y < 0 || x + width > worldWidth || y + height > worldHeight;
    });
  }

  set(name: string, value: unknown): void {
    if (this.project.connector.isTjDevice) throw new NotOffered('a printer has one way of processing');
    const { elementValues, elementDataHandler } = this.project.forms;
    if (!(name in elementValues)) throw new NotOffered(name);
    elementDataHandler(name, value);
  }
}
