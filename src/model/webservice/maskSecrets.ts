/**
 * Matches a secret in a JSON text, even if this text is itself a value in another JSON text, as in
 * `"{\"pin\":\"1234\"}"`. In that case, a backslash precedes its quotes, and more backslashes precede the quotes within
 * the secret.
 */
const SECRET =
  /((\\*)"(?:password|pin|token|accesstoken|stagingtoken)\2"\s*:\s*)(?:\2"(?:[^\\"]|\\+[^\\"]|\2\\+")*|([\d.]+))/gi;

/** Replaces the credentials in a JSON text, even if it is incomplete. Needed for the log, because it is uploaded. */
export const maskSecrets = (text: string): string =>
  text.replace(SECRET, (_, member, backslashes, number) => {
    const quote = `${backslashes}"`;
    return `${member}${quote}...stripped...${number ? quote : ''}`;
  });
