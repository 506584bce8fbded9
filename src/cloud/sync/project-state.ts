import type { ProjectRecords } from '@/recovery/copy-records';
import { hashText } from '@/recovery/hash-text';

type Row = Record<string, any>;

/** Hashes of the canvases by id, and of what else a project consists of. */
export type ProjectState = Record<string, string>;
/** Which canvases there are, and the machine. */
export const DESIGN = '#design';
/** Names, which others may change without making a project newer. */
const NAMES = '#names';
/** Followed by a canvas's id: who has got a piece of its series. */
const PIECES = '#pieces ';

/** The canvas that a part of the state belongs to. */
export const canvasOf = (key: string): string | undefined =>
  key === DESIGN || key === NAMES ? undefined : key.replace(PIECES, '');

const CANVAS_FIELDS = ['id', 'title', 'layerData', 'groupData', 'displays', 'extendInfo'];
const PARAMETER_FIELDS = ['mode', 'data', 'displays', 'extendInfo'];

/** JSON whose text doesn't depend on the order of the members, which a service may change. */
function toStableJson(value: unknown): string {
  return JSON.stringify(value, (_key, member: unknown) =>
    typeof member === 'object' && member !== null && !Array.isArray(member)
      ? Object.fromEntries(Object.entries(member).sort(([one], [other]) => (one < other ? -1 : 1)))
      : member,
  );
}

const hashOf = async (text: string) => (await hashText(text)).slice(0, 32);

const pick = (row: Row | undefined, fields: readonly string[]) =>
  Object.fromEntries(fields.map(field => [field, row?.[field]]));
export const byCanvas = (rows: readonly Row[] | null | undefined) =>
  new Map((rows ?? []).map(row => [row.canvasId, row]));

type Ledger = { series?: { pieces?: { id: string; isFinished: boolean }[] }[] };
/** Several computers may note pieces at once, each in its own order. */
const piecesOf = ({ series = [] }: Ledger): string[] =>
  series.flatMap(({ pieces = [] }) => pieces.map(({ id, isFinished }) => `${id} ${isFinished}`)).sort();

/** By canvas. Versions that know none leave it out, which says nothing of what is made. */
export const ledgersOf = ({ canvasList }: ProjectRecords): Record<string, unknown> =>
  Object.fromEntries(
    canvasList.flatMap(({ id, extendInfo }) =>
      extendInfo?.batchData?.ledger ? [[id, extendInfo.batchData.ledger] as [string, unknown]] : [],
    ),
  );

/** What a project is made of, whether its records lie here or come from the cloud. */
export async function describeProject(data: ProjectRecords): Promise<ProjectState> {
  const { project, canvasList } = data;
  const listed = (project.canvasList ?? []) as { id: string; title: string }[];
  const canvases = new Map(canvasList.map(canvas => [canvas.id, canvas]));
  const parameters = byCanvas(data.processingParamsList);
  const state: ProjectState = {
    [DESIGN]: await hashOf(toStableJson([listed.map(({ id, title }) => [id, title]), project.deviceInfo])),
    [NAMES]: await hashOf(toStableJson([project.name, project.extendInfo])),
  };
  for (const { id } of listed) {
    const canvas = pick(canvases.get(id), CANVAS_FIELDS);
    const { batchData, ...others } = (canvas.extendInfo ?? {}) as Row;
    if (batchData) {
      const { ledger = {}, ...table } = batchData as Row;
      canvas.extendInfo = { ...others, batchData: table };
      state[PIECES + id] = await hashOf(toStableJson(piecesOf(ledger as Ledger)));
    }
    state[id] = await hashOf(toStableJson([canvas, pick(parameters.get(id), PARAMETER_FIELDS)]));
  }
  return state;
}
