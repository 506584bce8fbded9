/** Tests that developers run by eye from the page's console. Nothing of them is loaded unless a switch is set. */
const tests = [
  {
    flag: 'debugExportPrintImg',
    title: 'ExportPrintImg',
    load: async () => {
      const [{ printImageTest }, { getExtraChannelsCanvas }] = await Promise.all([
        import('./print-image-test'),
        import('@/canvas/formats/print-image'),
      ]);
      return { $ExportPrintImg: printImageTest, getExtraChannelsCanvas };
    },
  },
  {
    flag: 'debugToPath',
    title: 'ToPath',
    load: async () => ({ DebugToPath: (await import('./path-test')).pathTest }),
  },
];

/** A variable of the page, when it is set, decides before page storage does. */
function isSwitchedOn(flag: string): boolean {
  const variable = (globalThis as Record<string, unknown>)[flag];
  return variable === undefined ? localStorage.getItem(flag) === 'true' : Boolean(variable);
}

export async function loadDevTests(): Promise<void> {
  for (const { flag, title, load } of tests) {
    if (!isSwitchedOn(flag)) continue;
    console.log(`[ ${title} ] debug mode enabled`);
    Object.assign(globalThis, await load());
  }
}
