/*
 * Runs the writer against a temporary folder and checks both the files and the log lines. The
 * first check covers pictures and file names, the later ones cover how defects are counted and how
 * the subject is named in the log.
 */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { CheckFileWriter } from './checkFileWriter';

test('a check is written into a readable file with its pictures next to it, whatever texts it contains', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'received-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const lines: string[] = [];
  const photo = Buffer.from('a photo');
  const checks = new CheckFileWriter(join(folder, 'checks'), (line) => lines.push(line));
  await checks.write({
    Value: 'NOK',
    AddInfo: {
      VehicleList: [{ RegistrationNo: '../AB 1', StatusList: [{ Value: 'TYRES' }] }],
      Photo: { FileType: 'JPG', Content: photo.toString('base64') },
    },
  } as Parameters<CheckFileWriter['write']>[0]);

  const names = await readdir(join(folder, 'checks'));
  // Sorting puts the JSON file first, because a dot comes before an underscore. The plate '../AB
  // 1' ends up as AB_1, so it cannot lead out of the folder.
  expect(names.sort()).toEqual([expect.stringMatching(/AB_1\.json$/), expect.stringMatching(/AB_1_1\.jpg$/)]);
  const [text, picture] = await Promise.all(names.map((name) => readFile(join(folder, 'checks', name))));
  // The written JSON has the name of the picture file where the base64 content was.
  expect(JSON.parse(text!.toString()).AddInfo.Photo.Content).toBe(names[1]);
  expect(picture).toEqual(photo);
  // The first line comes from the constructor. The second shows the plate as it was sent, not as
  // in the file name.
  expect(lines).toEqual([expect.any(String), expect.stringContaining('../AB 1: NOK, 1 defect (')]);
  const inOrder = { RegistrationNo: 'B', StatusList: [{ Value: 'OK' }] };
  await checks.write({ Value: 'OK', AddInfo: { VehicleList: [inOrder, inOrder] } });
  expect(lines[2]).toContain('B: OK, no defects (');
  await checks.write({ Value: 'NOK', AddInfo: { ItemList: [{ No: '1', StatusList: [{ Value: 'LENS' }] }] } });
  expect(lines[3]).toContain('Check of device 1: NOK, 1 defect (');
});
