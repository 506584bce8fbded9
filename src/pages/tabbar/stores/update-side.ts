import { shallowReactive } from 'vue';
import type { UpdateOrigin } from '@/protocol/application-update';

/** The service that updates the application, as the settings see it. */
export interface ApplicationUpdates {
  /** The user has seen the offer, or asked for it. */
  checkedManual: boolean;
  /** The application quits to be replaced. */
  isCheckQuit: boolean;
  checkForUpdates(found: { laterRemind: boolean; needShowLatest: boolean; from: UpdateOrigin }): unknown;
  retry(): unknown;
  quitAndInstall(): unknown;
  getDownloadUrl(value: string | string[] | undefined): string | undefined;
}

/** The store of the packages for batch fill, as the settings see it. */
export interface ModelPackages {
  /** Nobody is told of packages that none of their machines needs. */
  show: boolean;
  shouldUpdate: boolean;
  checkingUpdate: boolean;
  version: string;
  latestVersion: string;
  cloudData?: { description?: Record<string, string> };
  check(): Promise<unknown>;
  /** Opens the dialog at its download step, and begins. */
  download(): unknown;
}

/** Who updates what. Each hands itself in when it begins; the settings leave out what has not. */
export const updateSide = shallowReactive<{ application?: ApplicationUpdates; models?: ModelPackages }>({});
