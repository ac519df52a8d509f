import type { DateTime } from '../../core/date';
import { loadImage, redrawPicture } from '../../core/pictures';

/** Pixels between the edge of the picture and the dark bands behind the text. */
const MARGIN = 5;

/**
 * Fills the template of a stamp, the text on a photo. Its placeholders are the names of the values, such as
 * "$DEVICE_ID$".
 */
export function fillStamp(template: string, values: Record<string, string | number>): string {
  const names = Object.keys(values).join('|');
  return template.replace(new RegExp(`\\$(${names})\\$`, 'g'), (_, name) => String(values[name]));
}

/** Returns a time in UTC and in local time, in the format of the stamp. */
export function describeTimes(
  name: string,
  time: DateTime,
  format = '',
): Record<`${string}_UTC` | `${string}_LOC`, string> {
  const write = (value: DateTime) => value.format(format || 'YYYYMMDDHHmmssZZ');
  return { [`${name}_UTC`]: write(time.clone().utc()), [`${name}_LOC`]: write(time) };
}

/** Breaks a text at its blanks. A word that is too long gets a line of its own. */
export function breakLines(text: string, fits: (line: string) => boolean): string[] {
  const [first, ...words] = text.split(' ');
  const lines = [first];
  for (const word of words) {
    const longer = `${lines[lines.length - 1]} ${word}`;
    if (fits(longer)) lines[lines.length - 1] = longer;
    else lines.push(word);
  }
  return lines;
}

/** Writes a text over the top of a photo. */
export async function stampPicture(content: string, text: string, fontSize: number): Promise<string> {
  const picture = await loadImage(content);
  const { width, height } = picture;
  if (width < 1 || height < 1) return content;
  const lineHeight = Math.round(1.2 * fontSize);
  const inset = Math.round((lineHeight - fontSize) / 2);
  const room = width - 2 * (MARGIN + inset);
  return redrawPicture(content, width, height, (context) => {
    context.drawImage(picture, 0, 0);
    context.font = `${fontSize}px Courier, monospace`;
    context.textBaseline = 'top';
    breakLines(text, (line) => context.measureText(line).width <= room).forEach((line, index) => {
      const top = MARGIN + index * lineHeight;
      context.fillStyle = 'rgba(0, 0, 0, 0.8)';
      context.fillRect(MARGIN, top, width - 2 * MARGIN, lineHeight);
      context.fillStyle = 'white';
      context.fillText(line, MARGIN + inset, top + inset);
    });
  });
}
