// @vitest-environment happy-dom
import { messages } from '@/project/testing/fake-host';
import '@/project/testing/database';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { ElementRecord } from '@/canvas/model/record';
import { useMessageStore } from '@/platform/message-store';
import { useOperationStore } from '@/project/history/operation-store';
import { takeSettings } from '@/project/open/load-machine';
import { rectangle } from '@/project/testing/open-editor';
import { valuesInForce } from '@/protocol/element-parameters';
import { PROCESSING_MODE, PROCESSING_TYPE } from '@/protocol/processing';
import { MACHINES, openProjectWithMachines, settle } from './testing/project-with-machines';

const [, STRONGER_HEAD, CUTTER, PRINTER] = MACHINES;
const { LASER_PLANE, LASER_CYLINDER, CURVE_PROCESS, BATCH_PROCESS_VARIABLES, LASER_CONVEYOR_FEEDER } = PROCESSING_MODE;
const { RELIEF_PROCESS, SCREEN_PRINT } = PROCESSING_MODE;
const { VECTOR_CUTTING, VECTOR_ENGRAVING } = PROCESSING_TYPE;
const [PLYWOOD, MDF, STEEL] = [1002, 1006, 1014];
const PICTURE = { type: 'BITMAP', base64: 'data:,', originWidth: 50, originHeight: 50 };

let project: Awaited<ReturnType<typeof openProjectWithMachines>>;
beforeEach(async () => {
  project = await openProjectWithMachines();
  return () => project.close();
});

async function draw(more: ElementRecord = {}): Promise<void> {
  project.editor.canvas!.importDisplayJSON([rectangle('part', more)], { createNewID: false });
  project.editor.canvas!.selectSpecDisplays(['part']);
  await settle();
}
async function set(values: Record<string, unknown>): Promise<void> {
  for (const [name, value] of Object.entries(values)) project.forms.elementDataHandler(name, value);
  await settle();
}
async function choose(material: number): Promise<void> {
  project.materials.updateMaterial(material);
  await settle();
}
async function work(mode: string): Promise<void> {
  project.forms.deviceDataHandler('mode', { value: mode });
  await settle();
}
const burns = () => {
  const { part } = project.source.getProcessingData();
  return { type: part.processingType, from: part.data[part.processingType].materialType, ...valuesInForce(part) };
};

it('tells of the materials that a project opens with: no other project may take them off the list', async () => {
  const { currentId: id } = project.editor;
  const data = { [id]: { mode: LASER_PLANE, data: { [LASER_PLANE]: { material: PLYWOOD } }, displays: new Map() } };
  const stored = { device: { data }, canvas: [{ id, displays: [] }], type: 'local' };
  await takeSettings(project.connector.ext!, stored as never);
  const told = messages.findLast(({ event }) => event === 'UpdateUsingMaterialIds');
  expect(told?.data).toEqual({ 'test-project': { [id]: PLYWOOD } });
});

describe('another machine', () => {
  it('cuts parts as wide, and holds them, as before', async () => {
    await draw();
    const cut = { enableKerf: true, kerfDistance: 0.2, enableBreakPoint: true, breakPointCount: 7 };
    await set({ processingType: VECTOR_CUTTING, ...cut });
    await choose(PLYWOOD);
    await project.changeMachine(STRONGER_HEAD);
    expect(burns()).toMatchObject({ ...cut, type: VECTOR_CUTTING, speed: 8, from: 'official' });
  });

  it('has settings for what was only laid there while a printer was chosen', async () => {
    await project.changeMachine(PRINTER);
    project.editor.canvas!.importDisplayJSON([rectangle('part')], { createNewID: false, autoSelected: false });
    await settle();
    await project.changeMachine(CUTTER);
    expect(burns().type).toBe(VECTOR_ENGRAVING);
  });

  it('leaves no canvas a material that it doesn’t know, until the one before is back', async () => {
    const { editor, forms, changeMachine } = project;
    const canvases = [editor.currentId];
    await choose(PLYWOOD);
    await editor.editorAddCanvas();
    canvases.push(editor.currentId);
    await choose(MDF);
    const materials = async () => {
      const found = [];
      for (const id of canvases) {
        await editor.actionChangeCanvas(id);
        await settle();
        found.push(forms.deviceValues.material);
      }
      return found;
    };
    await changeMachine(CUTTER);
    expect(await materials()).toEqual([0, 0]);
    await changeMachine(MACHINES[0]);
    expect(await materials()).toEqual([PLYWOOD, MDF]);
  });

  it.each([{ isFill: true }, { isFill: false }])('doesn’t cut out what was engraved: %o', async look => {
    await draw(look);
    await project.changeMachine(CUTTER);
    expect(burns().type).toBe(VECTOR_ENGRAVING);
  });

  it('doesn’t cut out what was engraved otherwise, when that is undone', async () => {
    await draw({ isFill: true });
    await set({ processingType: VECTOR_ENGRAVING });
    await project.changeMachine(CUTTER);
    await useOperationStore().undo();
    expect(burns().type).toBe(VECTOR_ENGRAVING);
  });

  it('doesn’t cut out what a project engraves in a way that its machine has no more', async () => {
    await project.changeMachine(CUTTER);
    await draw({ isFill: true });
    const { currentId: id } = project.editor;
    const part = { type: 'RECT', isFill: true, processingType: 'FORMER_ENGRAVING', data: { FORMER_ENGRAVING: {} } };
    const stored = { mode: LASER_PLANE, data: {}, displays: new Map([['part', part]]) };
    project.source.setProjectData({ [id]: stored } as never, [{ id, displays: [{ ...part, id: 'part' }] }]);
    expect(burns().type).toBe(VECTOR_ENGRAVING);
  });

  it.each<[string, () => unknown]>([
    ['no material', () => undefined],
    ['one that the next mode doesn’t know', async () => (await choose(PLYWOOD), await work(RELIEF_PROCESS))],
    ['one that is only known here', () => choose(PLYWOOD)],
  ])('cuts with values of its own after %s', async (_, prepare) => {
    await draw();
    await set({ processingType: VECTOR_CUTTING });
    await prepare();
    await project.changeMachine(CUTTER);
    expect(burns()).toMatchObject({ type: VECTOR_CUTTING, speed: 20, enableKerf: true, kerfDistance: 0.15 });
  });
});

it('cuts nothing out on a cutter that becomes one with something engraved', async () => {
  await project.changeMachine(CUTTER);
  await draw();
  await set({ processingType: VECTOR_ENGRAVING });
  const canvas = project.editor.canvas!;
  canvas.importDisplayJSON([rectangle('plate', { width: 90 })], { createNewID: false });
  const { id } = canvas.makeCompoundPath(['part', 'plate'])!;
  await settle();
  expect(project.source.getProcessingData()[id].processingType).toBe(VECTOR_ENGRAVING);
});

it('leaves a photo the dots that were chosen for it, whatever it is burnt on', async () => {
  await draw(PICTURE);
  await set({ bitmapMode: 'Jarvis' });
  await choose(PLYWOOD);
  expect(burns()).toMatchObject({ bitmapMode: 'Jarvis', speed: 110 });
});

describe('another mode', () => {
  const there = async (mode: string, material: number) => {
    await choose(material);
    const before = burns();
    await work(mode);
    const { material: now } = project.forms.deviceValues;
    const { isDangerousMaterial: warns } = project.materials;
    const here = burns();
    await work(LASER_PLANE);
    return { before, now, warns, here, after: burns() };
  };

  it.each([
    BATCH_PROCESS_VARIABLES,
    LASER_CYLINDER,
    CURVE_PROCESS,
    LASER_CONVEYOR_FEEDER,
    RELIEF_PROCESS,
    SCREEN_PRINT,
  ])('keeps the material and its warning there and back: %s', async mode => {
    await draw({ isFill: true });
    const { before, after, ...seen } = await there(mode, PLYWOOD);
    expect(seen).toMatchObject({ now: PLYWOOD, warns: true, here: { power: 60, speed: 90 } });
    expect(before.from).toBe('official');
    expect(after).toEqual(before);
  });

  it('recommends nothing for a single pass that several were tried for', async () => {
    await draw();
    await set({ processingType: VECTOR_CUTTING });
    const { before, now, here, after } = await there(LASER_CONVEYOR_FEEDER, MDF);
    expect(now).toBe(MDF);
    expect(here).toMatchObject({ from: 'customize', repeat: 1 });
    expect(before).toMatchObject({ from: 'official', repeat: 2 });
    expect(after).toEqual(before);
  });

  it('says which material can’t be worked there', async () => {
    await draw({ isFill: true });
    const tell = vi.spyOn(useMessageStore(), 'pushMessage');
    const { now } = await there(RELIEF_PROCESS, STEEL);
    expect(now).toBe(0);
    expect(tell).toHaveBeenCalledWith({ type: 'warning', contentI18nKey: 'v2_5.support_current_material' });
  });

  it('leaves what was set on the material as it is', async () => {
    await draw({ isFill: true });
    await choose(PLYWOOD);
    await set({ power: 33 });
    for (const mode of [BATCH_PROCESS_VARIABLES, LASER_CYLINDER, RELIEF_PROCESS, LASER_PLANE]) {
      await work(mode);
      expect(project.source.getProcessingData().part.data.FILL_VECTOR_ENGRAVING).toMatchObject({
        materialType: 'customize',
        parameter: { customize: { power: 33, speed: 90 } },
      });
    }
    await choose(MDF);
    expect(burns()).toMatchObject({ from: 'official', power: 60, speed: 100 });
  });
});
