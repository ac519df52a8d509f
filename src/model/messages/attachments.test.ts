/*
 * Saves an attachment through a model and lets it grow old, with a file plugin whose files the
 * test can touch on disk. The steps build on each other: the file saved first is the one that is
 * aged and deleted at the end.
 */
import { utimes } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { createTestFilePlugin } from '../../../platform/testing/file';
import { createTestPlatform } from '../../../platform/testing/plugins';
import { moment } from '../../core/date';
import { File } from '../../device/file';
import { MessageAttachment } from '../data/messageAttachment';
import { modelWith } from '../testing/modelWith';
import { make } from '../webservice/testing/requestTools';

test('attachments are saved in their own folder, and deleted when they are old', async () => {
  const file = new File();
  const model = modelWith({ file });
  const datetime = moment('2026-12-24T08:30:00');
  const attachment = make(MessageAttachment, { name: '../../Tor 3\\a.pdf', datetime, data: 'aGk=' });
  expect(await model.saveAttachment(attachment), 'there is no place for files').toBeNull();
  await model.deleteOldAttachments(1);

  await file.initialize(createTestPlatform({ File: createTestFilePlugin() }).platform.file);
  await model.deleteOldAttachments(1);
  const uri = await model.saveAttachment(attachment);
  // Every slash and backslash of the name becomes an underscore, so "../../Tor 3\a.pdf" cannot
  // leave the folder.
  expect(uri).toBe(file.getDataUri('attachments/20261224-083000_.._.._Tor 3_a.pdf'));
  expect(await file.readFile(uri!)).toBe('hi');

  const young = (await model.saveAttachment(make(MessageAttachment, { name: 'b', data: 'aGk=' })))!;
  // The age comes from the modification time, not from the date in the name. `utimes` takes
  // seconds, and 25 hours are 1500 minutes, more than the limit of 1440.
  const yesterday = Date.now() / 1000 - 25 * 3600;
  await utimes(uri!.replace('file://', ''), yesterday, yesterday);
  await model.deleteOldAttachments(1440);
  expect([await file.fileExists(uri!), await file.fileExists(young)]).toEqual([false, true]);
});
