import type base from './locales/en-US/base.json';
import type main from './locales/en-US/main.json';
import type own from './locales/en-US/own.json';

type KeysOf<Tree, Before extends string = ''> = {
  [Name in keyof Tree & string]: Tree[Name] extends string
    ? `${Before}${Name}`
    : KeysOf<Tree[Name], `${Before}${Name}.`>;
}[keyof Tree & string];

/** Every text that English has: a misspelt key doesn't compile. */
export type TextKey = KeysOf<typeof base> | KeysOf<typeof main> | KeysOf<typeof own>;
