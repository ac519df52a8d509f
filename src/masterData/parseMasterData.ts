import { evaluateExpression } from '../core/codeBinder';

const STRING_OR_COMMENT = /"(?:[^"\\]|\\[\s\S])*"|\/\/.*|\/\*[\s\S]*?\*\//g;

const withoutComments = (text: string): string =>
  text.replace(STRING_OR_COMMENT, (match) => (match.startsWith('"') ? match : ' '));

/** Master data in the settings is JSON, JSON with comments, or the text of an expression. */
export function parseMasterData(text: string): unknown {
  for (const json of [text, withoutComments(text)]) {
    try {
      return JSON.parse(json);
    } catch {
      // Another form follows.
    }
  }
  return evaluateExpression(text);
}
