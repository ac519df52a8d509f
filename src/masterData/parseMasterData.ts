import { evaluateExpression } from '../core/codeBinder';

const STRING_OR_COMMENT = /"(?:[^"\\]|\\[\s\S])*"|\/\/.*|\/\*[\s\S]*?\*\//g;

const withoutComments = (text: string): string =>
  text.replace(STRING_OR_COMMENT, (match) => (match.startsWith('"') ? match : ' '));

/** Parses master data from the settings: JSON, JSON with comments, or an expression. */
export function parseMasterData(text: string): unknown {
  for (const json of [text, withoutComments(text)]) {
    try {
      return JSON.parse(json);
    } catch {
      // The text does not have this form, so the next one is tried.
    }
  }
  return evaluateExpression(text);
}
