/** JSON in which maps survive, as `{dataType: "Map", value: [[key, value], …]}`. */
export function stringifyObject(value: unknown): string {
  return JSON.stringify(value, (_, item: unknown) =>
    item instanceof Map ? { dataType: 'Map', value: [...(item as Map<unknown, unknown>)] } : item,
  );
}

/** Makes maps of what stands for them, from the inside out. */
function restoreMaps(item: unknown): unknown {
  if (typeof item !== 'object' || item === null) return item;
  const record = item as Record<string, unknown>;
  for (const key of Object.keys(record)) {
    const restored = restoreMaps(record[key]);
    if (restored !== record[key]) record[key] = restored;
  }
  const { dataType, value } = record;
  return dataType === 'Map' && Array.isArray(value) ? new Map(value as [unknown, unknown][]) : item;
}

/** A project has a hundred thousand values: asked for each of them, the parser takes six times as long. */
export const parseObject = <Value = any>(text: string): Value => restoreMaps(JSON.parse(text)) as Value;
