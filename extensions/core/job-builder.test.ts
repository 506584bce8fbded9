import { expect, it, vi } from 'vitest';
import type { Contexts } from '@/devices/extension/contexts';
import type { MachineExtension } from './machine-extension';
import { noteMeasured } from './surface/measured-here';
import { contexts } from './testing/networked-machine';

interface Prepared {
  /** What goes with the drawing's one object. */
  record: object;
  path: string;
  box: { x: number; y: number; width: number; height: number };
  /** What the user has chosen for all of the workpiece. */
  workpiece: object;
  onClear?: () => void;
  onWrite(path: string, text: string): Promise<void>;
  showMessage?: (message: object) => void;
}

/** A machine whose page shows a drawing of one object. */
async function machineWith({ record, path, box, workpiece, onClear, onWrite, showMessage }: Prepared) {
  const item = { id: 'a', path, ...box };
  const canvas = { finishCurMode() {}, getInteractiveElements: () => [], getCanvasData: async () => [item] };
  const { Ext } = await import('../marlo');
  const machine = new Ext({
    appContext: { ...contexts.appContext, showMessage, editorStore: { canvas } },
    deviceContext: {
      ...contexts.deviceContext,
      fs: { ensureDir: async () => {}, emptyDirSync: onClear ?? (() => {}) },
      fileHelper: { exactWriteFile: onWrite },
      kvq: { killSomeWorker() {} },
    },
  } as unknown as Contexts);
  const dataSource = {
    canvasId: 'c',
    currentDeviceModeData: {},
    getDeviceFormValues: () => workpiece,
    currentDeviceData: { displays: new Map([['a', record]]) },
  };
  machine.deviceInfo = { snCode: 'one' };
  return Object.assign(machine, { dataSource }) as unknown as MachineExtension;
}

it('lets machines of one page prepare their jobs one after the other', async () => {
  const deeds: string[] = [];
  const machines = [10, 20].map(power =>
    machineWith({
      record: { processingType: 'VECTOR_CUTTING', data: { VECTOR_CUTTING: { power, speed: 1 } } },
      path: 'M0 0H9',
      box: { x: 0, y: 0, width: 9, height: 9 },
      workpiece: { mode: 'LASER_PLANE' },
      onClear: () => deeds.push(`begin ${power}`),
      async onWrite(path) {
        await new Promise(setImmediate);
        if (path.endsWith('manifest.json')) deeds.push(`end ${power}`);
      },
    }),
  );
  await Promise.all((await Promise.all(machines)).map(machine => machine.parseData({ isWalkBorder: false })));
  expect(deeds).toEqual(['begin 10', 'end 10', 'begin 20', 'end 20']);
});

/** Prepares a job of one filled shape on a workpiece that isn't flat. */
async function prepareOn(workpiece: object, [x, y, width, height]: number[]) {
  const written = new Map<string, string>();
  const showMessage = vi.fn();
  const data = { FILL_VECTOR_ENGRAVING: { parameter: { customize: { power: 50, speed: 400 } } } };
  const machine = await machineWith({
    record: { processingType: 'FILL_VECTOR_ENGRAVING', data },
    path: `M${x} ${y}h${width}v${height}h${-width}Z`,
    box: { x, y, width, height },
    workpiece,
    onWrite: async (path, text) => void written.set(path, text),
    showMessage,
  });
  await machine.parseData({ isWalkBorder: false });
  const [manifest] = [...written].filter(([path]) => path.endsWith('manifest.json')).map(([, text]) => text);
  return { manifest: JSON.parse(manifest) as object, messages: showMessage.mock.calls.map(([message]) => message) };
}

it('tells when a drawing is longer than the way round its workpiece, and would burn over itself', async () => {
  const cup = { mode: 'LASER_CYLINDER', diameter: 31.8 };
  // The user has measured 100 mm.
  expect((await prepareOn(cup, [0, 0, 20, 100])).messages).toEqual([]);
  expect((await prepareOn(cup, [0, 0, 20, 101])).messages).toMatchObject([
    { type: 'warning', contentI18nKey: 'v2_2.objects_outside_processing' },
  ]);
});

it('leads the head nowhere beyond the heights that were measured, also where it only gains its speed', async () => {
  const surface = { points: [{ x: 10, y: 10, z: 7 }], area: { x: 10, y: 10, width: 60, height: 40 } };
  await noteMeasured(surface, 'one', '');
  const { manifest } = await prepareOn({ mode: 'CURVE_PROCESS', curve: surface }, [20, 20, 20, 10]);
  expect(manifest).toMatchObject({ params: { area: surface.area, surfacePath: 'surface.json' } });
});
