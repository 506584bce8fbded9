import type { ElementRecord } from '@/canvas/model/record';
import { PROCESSING_TYPE } from '@/protocol/processing';
import { neighbours } from '@/project/neighbours';
import type { CanvasParameters } from '@/project/processing-data-source';
import type { Values } from '@/project/device-extension';
import { QCanvasManager } from '@/project/canvases/registry';
import { useProcessParamsStorage } from '@/recovery/process-params-storage';

interface Entry {
  id: string;
  mode?: string;
  data?: Values;
  displays: Values[];
}

const pick = ({ id, type, isFill, processIgnore = false, processingType, data }: Values) => ({
  id,
  type,
  isFill,
  processIgnore,
  processingType,
  data,
});

/** What a project without parameters begins with. */
const fromCanvases = (): Entry[] =>
  [...QCanvasManager.canvasList].map(([id, canvas]) => {
    const records = canvas.exportCanvasJSON() as ElementRecord[];
    const { FILL_VECTOR_ENGRAVING, VECTOR_ENGRAVING } = PROCESSING_TYPE;
    const displays = records.map(({ id: element, type, isFill }) =>
      pick({ id: element, type, isFill, processingType: isFill ? FILL_VECTOR_ENGRAVING : VECTOR_ENGRAVING }),
    );
    return { id, displays };
  });

const fromParameters = (projectData: Map<string, CanvasParameters>): Entry[] =>
  [...projectData].map(([id, { mode, data = {}, displays = new Map<string, Values>() }]) => ({
    id,
    mode,
    data: data[mode ?? ''] ?? {},
    displays: [...displays].map(([element, record]) => pick({ ...record, id: element })),
  }));

/** Fits the parameters of all canvases to the machine that is bound now. What was `left` with it comes back. */
export async function setLastDisplayData(
  projectData?: Map<string, CanvasParameters>,
  transformParams?: unknown,
  localMaterials: { id?: unknown }[] = [],
  left?: unknown,
): Promise<void> {
  const { dataSource } = neighbours.job.DataSourceManage ?? {};
  if (!dataSource) return;
  const entries = projectData ? fromParameters(projectData) : fromCanvases();
  const used = new Set(entries.map(({ data }) => data?.material));
  const materials = Object.fromEntries(localMaterials.filter(({ id }) => used.has(id)).map(one => [one.id, one]));
  dataSource.resetData(entries, transformParams, materials, left);
  await useProcessParamsStorage().handleInitProcessParams(entries.map(({ id }) => id));
}
