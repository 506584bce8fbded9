declare module 'regexpu-core' {
  /** Rewrites a regular expression for engines that know less. */
  export default function rewritePattern(
    pattern: string,
    flags: string,
    options: { modifiers?: 'transform'; onNewFlags?: (flags: string) => void },
  ): string;
}
