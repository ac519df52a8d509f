import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

/** The members of a photo or signature that contain its picture and the format. */
const pictureMembers = [
  ['Content', 'FileType'],
  ['Data', 'Type'],
  ['Data', 'ContentType'],
];

/** Replaces special characters, so that received texts cannot lead to another folder. */
export const toFileName = (text: string): string => text.replace(/[^\w.-]+/g, '_');

/**
 * Writes the pictures of a record into separate files.
 *
 * @param name the beginning of the file names
 * @returns the record as text, with file names instead of the pictures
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
