/**
 * A member of a JSON text that holds a secret. The text may stand in a text of another one: its quotes then have
 * backslashes before them, and those within the value have more.
 */
const SECRET =
  /((\\*)"(?:password|pin|token|accesstoken|stagingtoken)\2"\s*:\s*)(?:\2"(?:[^\\"]|\\+[^\\"]|\2\\+")*|([\d.]+))/gi;

/** For the log, which is uploaded: credentials in a JSON text, complete or not, become unreadable. */
export const maskSecrets = (text: string): string =>
  text.replace(SECRET, (_, member, backslashes, number) => {
    const quote = `${backslashes}"`;
    return `${member}${quote}...stripped...${number ? quote : ''}`;
  });
