import type { WebCommand } from '@/platform/web-commands';

/** The command in a link: JSON text, percent-encoded, then in Base64. */
export function readWebCommand(link: string): WebCommand {
  const data = new URL(link).searchParams.get('data');
  if (!data) throw new Error('The link holds no command.');
  // A plus sign of Base64 reads as a blank in a query.
  const command = JSON.parse(decodeURIComponent(atob(data.replaceAll(' ', '+')))) as unknown;
  if (typeof command !== 'object' || command === null) throw new Error('The link holds no command.');
  return command as WebCommand;
}
