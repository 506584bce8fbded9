// Drawings for tests.

export type Group = readonly [code: number, value: string | number];

export const entity = (type: string, ...groups: Group[]): Group[] => [[0, type], ...groups];
const section = (name: string, groups: readonly Group[]): Group[] => [
  [0, 'SECTION'],
  [2, name],
  ...groups,
  [0, 'ENDSEC'],
];
export const write = (
  entities: Group[],
  { header = [] as Group[], tables = [] as Group[], blocks = [] as Group[], objects = [] as Group[] } = {},
) =>
  [
    ...section('HEADER', header),
    ...section('TABLES', tables),
    ...section('BLOCKS', blocks),
    ...section('ENTITIES', entities),
    ...section('OBJECTS', objects),
    [0, 'EOF'],
  ]
    .flat()
    .join('\n');

export const line = (x1: number, y1: number, x2: number, y2: number, ...more: Group[]) =>
  entity('LINE', ...more, [10, x1], [20, y1], [11, x2], [21, y2]);
