import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

/** Where photos and signatures have their picture, and where its format. */
const pictureMembers = [
  ['Content', 'FileType'],
  ['Data', 'Type'],
  ['Data', 'ContentType'],
];

/** What comes from outside does not choose where a file goes. */
export const toFileName = (text: string): string => text.replace(/[^\w.-]+/g, '_');

/**
 * Writes the pictures that a record holds into files of their own.
 *
 * @param name begins the names of the files
 * @returns the record as a text, with the files in the places of the pictures
 */
export async function savePictures(
  record: object,
  folder: string,
  name: string,
): Promise<{ text: string; files: string[] }> {
  const files: string[] = [];
  const writes: Promise<void>[] = [];
  const toFiles = (_key: string, value: Record<string, string> | null) => {
    const [content, type] = pictureMembers.find(([member, format]) => value?.[member] && value[format]) ?? [];
    if (!value || !content) return value;
    const file = toFileName(`${name}_${files.length + 1}.${value[type].toLowerCase().replace('image_', '')}`);
    files.push(file);
    writes.push(writeFile(join(folder, file), value[content], 'base64'));
    return { ...value, [content]: file };
  };
  await mkdir(folder, { recursive: true });
  const text = JSON.stringify(record, toFiles, 2);
  await Promise.all(writes);
  return { text, files };
}
