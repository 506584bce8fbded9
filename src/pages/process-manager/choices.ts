import type { InjectionKey } from 'vue';

/** What heads and rows of the table ask of the window. */
export const sortProcesses: InjectionKey<(path: string) => void> = Symbol('onSortingChange');
export const chooseProcess: InjectionKey<(pid: number) => void> = Symbol('onSelectedPidChange');
