/** JSON in which maps survive, as `{dataType: "Map", value: [[key, value], …]}`. */
export function stringifyObject(value: unknown): string {
  return JSON.stringify(value, (_, item: unknown) =>
    item instanceof Map ? { dataType: 'Map', value: [...(item as Map<unknown, unknown>)] } : item,
  );
}

export function parseObject<Value = any>(text: string): Value {
  return JSON.parse(text, (_, item: unknown) => {
    const { dataType, value } = (item ?? {}) as { dataType?: unknown; value?: unknown };
    return dataType === 'Map' && Array.isArray(value) ? new Map(value as [unknown, unknown][]) : item;
  }) as Value;
}
