import { IndexedDBWrapper } from '@/platform/shared-database';
import type { ProjectRecords } from '@/recovery/copy-records';
import { DB_NAME, DB_SCHEMA, DBTableFields } from '@/recovery/database-names';

/** Where a project's records lie: their keys by canvas. */
export interface RecordKeys {
  projectId: string;
  canvases: Record<string, string>;
  parameters: Record<string, string>;
  assets: Record<string, string>;
}

type Row = Record<string, any>;
const { ProjectsTable, CanvasTable, ProcessParamsTable, AssetsTable } = DBTableFields;

/** Reads a project as it is stored. Rejects while one of its canvases has no record yet. */
export async function readStoredRecords(keys: RecordKeys): Promise<ProjectRecords> {
  const database = new IndexedDBWrapper(DB_NAME, DB_SCHEMA);
  const project = await database.getData<Row>(ProjectsTable, keys.projectId);
  const listed = (project?.canvasList ?? []) as { id: string; title: string }[];
  const read = async (table: string, ofCanvas: Record<string, string>) => {
    const wanted = listed.flatMap(({ id }) => ofCanvas[id] ?? []);
    return (await database.getMultipleData<Row>(table, wanted)).filter(row => row !== undefined);
  };
  const canvasList = await read(CanvasTable, keys.canvases);
  if (!project || !listed.length || canvasList.length < listed.length)
    throw new Error('The records of the project are not complete.');
  // A new title is written into the list only.
  const titles = new Map(listed.map(({ id, title }) => [id, title]));
  return {
    project,
    canvasList: canvasList.map(canvas => ({ ...canvas, title: titles.get(canvas.id as string) })),
    processingParamsList: await read(ProcessParamsTable, keys.parameters),
    assetsList: await read(AssetsTable, keys.assets),
  };
}
