/** One process of the application, as the process manager shows it. */
export interface ProcessRow {
  pid: number;
  type: string;
  cpu: { percentCPUUsage: number };
  /** Kilobytes; nothing where the system doesn't tell. */
  memory: { workingSetSize?: number };
  /** The pages that run in it. */
  webContents?: { type: string; id: string; pid: number; URL: string; URLDomain: string }[];
}

export interface ProcessSorting {
  path: string | null;
  how: string | null;
}
