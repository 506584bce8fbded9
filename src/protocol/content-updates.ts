/** Packages for machines: whether the service has newer ones, and how they are installed. */

export interface ContentQuery {
  /** Of the service that knows the newest version of each package. */
  url: string;
  contentId?: string;
  version?: string;
  deviceId?: string | null;
  extraFilter?: { key: string; op: string; values: unknown }[];
}

export interface PackageFile {
  url: string;
  md5: string;
  name: string;
  /** In bytes. */
  fileSize?: number;
}

export interface ContentUpdate {
  shouldUpdate: boolean;
  data: { version?: string; contents?: PackageFile[] };
}

/** A package that waits at `filePath`, or the one that came with the application. */
export interface PackageInstallation {
  filePath?: string;
  extId?: string;
}
