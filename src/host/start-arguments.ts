import { extname, resolve } from 'node:path';

export const SCHEME = 'KVXApp';
const PROJECT_EXTENSION = '.kvx';

/** Arguments after the host's own script. */
export const startArguments = process.argv.slice(2);

/** The value of `--name=value`, or nothing. The last one counts. */
export const switchValue = (name: string, args = startArguments): string | undefined =>
  args.findLast(argument => argument.startsWith(`${name}=`))?.slice(name.length + 1);

export const hasSwitch = (name: string, args = startArguments): boolean => args.includes(name);

export const hasSchemeUrl = (text: string): boolean => text.toLowerCase().startsWith(`${SCHEME.toLowerCase()}://`);

export const isProjectFile = (path: string): boolean => extname(path) === PROJECT_EXTENSION;

export interface E2EArguments extends OpenArguments {
  forceShowPrivacyProtocol: boolean;
  inspect: boolean;
}

export const parseE2EArguments = (args: string[]): E2EArguments => {
  const parsed: E2EArguments = { forceShowPrivacyProtocol: false, inspect: false, schemeUrl: '', filePath: '' };
  for (const argument of args) {
    if (argument.startsWith('--force-privacy-protocol')) parsed.forceShowPrivacyProtocol = true;
    else if (argument.startsWith('--inspect=0')) parsed.inspect = true;
    else if (argument.startsWith('--open-url=')) parsed.schemeUrl = argument.slice('--open-url='.length);
    else if (argument.startsWith('--open-file=')) parsed.filePath = argument.slice('--open-file='.length);
  }
  return parsed;
};

export interface OpenArguments {
  schemeUrl: string;
  filePath: string;
}

/** What a link or a project file asks to open; nothing for any other text. */
export const openArguments = (target: string): OpenArguments => ({
  schemeUrl: hasSchemeUrl(target) ? target : '',
  filePath: isProjectFile(target) && !hasSchemeUrl(target) ? resolve(target) : '',
});

/** The file or link that a start was given as it stands: the last argument that is no switch. */
export const findOpenArgument = (args: string[]): string | undefined =>
  args.findLast(argument => argument !== '' && !argument.startsWith('--'));
