/**
 * A text in quotes, as it looks in code, in JSON, and in JSON inside JSON. It ends at the same kind of quote, since
 * names and passwords may hold the others; one that was cut off goes on to the end of the line.
 */
const quoted = (quote: string, text: string) =>
  String.raw`(?<${quote}>\\*["'\x60])(?<${text}>(?:(?!(?<!\\)\k<${quote}>).)+)(?:\k<${quote}>|$)`;

/** The command that tells a machine its network: name, then password. */
const wifiCommand = new RegExp(String.raw`M2001\s*${quoted('a', 'name')}[\s,]*${quoted('b', 'secret')}`, 'gm');

/** Fields that hold a password or a login token. */
const secretField = new RegExp(
  String.raw`(?:passwd|wifiPwd|\b(?:ut|uToken|utoken))\\*["']?\s*:\s*${quoted('a', 'secret')}`,
  'gm',
);

/** What a link of ours carries: it may hold a login token, in Base64. */
const linkData = /kvxapp:\/\/[^\s'"]*?[?&]data=(?<secret>[^\s'"&]+)/gi;

/** What the account's pages are opened with. Such an address may stand in the query of another one, encoded. */
const loginInAddress =
  /(?:[?&]|%(?:25)*(?:3f|26))(?:ut|utoken)(?:=|%(?:25)*3d)(?<secret>(?:(?!%(?:25)*26)[^\s'"&])+)/gi;

/** Replaces every secret that a line shows, wherever else in the line it stands. */
export const maskSecrets = (line: string): string => {
  const secrets = new Set(
    [wifiCommand, secretField, linkData, loginInAddress].flatMap(rule =>
      [...line.matchAll(rule)].map(match => match.groups!.secret),
    ),
  );
  // The longest first: one secret may be a part of another.
  return [...secrets]
    .sort((a, b) => b.length - a.length)
    .reduce((text, secret) => text.replaceAll(secret, '***'), line);
};
