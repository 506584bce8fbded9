/** Tells in the console how long a step of a print takes. */
export async function timed<T>(step: string, run: () => T | Promise<T>): Promise<T> {
  const label = `[ ExportPrintImg ] ${step}`;
  console.time(label);
  try {
    return await run();
  } finally {
    console.timeEnd(label);
  }
}
