const quoted = String.raw`\\*["']((?:(?!\\*["']).)+)\\*["']`;

/** The command that tells a machine its network: name, then password. */
const wifiCommand = new RegExp(String.raw`M2001\s*\\*["'][^"']*["'][\s,]*${quoted}`, 'g');

/** Fields that hold a password or a login token, as they look in code, in JSON, and in JSON inside JSON. */
const secretField = new RegExp(String.raw`\b(?:passwd|wifiPwd|ut|uToken|utoken)\\*["']?\s*:\s*${quoted}`, 'g');

/** What a link of ours carries: it may hold a login token, in Base64. */
const linkData = /kvxapp:\/\/[^\s'"]*?[?&]data=([^\s'"&]+)/gi;

/** Replaces every secret that a line shows, wherever else in the line it stands. */
export const maskSecrets = (line: string): string => {
  const secrets = new Set(
    [wifiCommand, secretField, linkData].flatMap(rule => [...line.matchAll(rule)].map(match => match[1]!)),
  );
  // The longest first: one secret may be a part of another.
  return [...secrets]
    .sort((a, b) => b.length - a.length)
    .reduce((text, secret) => text.replaceAll(secret, '***'), line);
};
