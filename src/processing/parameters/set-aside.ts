/**
 * Where parameters keep what a mode has taken from them, for the next mode that can do it again. It lies in the records
 * themselves, since undo, redo and copying put others in their place. Files don't have it.
 */
export const SET_ASIDE = Symbol('set aside');

export type SettingAside<Kept> = { [SET_ASIDE]?: Kept };
