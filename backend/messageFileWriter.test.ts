/*
 * Sends one message with a picture through a mailbox and a writer into a temporary folder, then
 * reads the files back.
 */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { Mailbox } from './mailbox';
import { MessageFileWriter } from './messageFileWriter';

test('messages of drivers are written into a readable file, with their pictures next to it', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'received-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const mailbox = new Mailbox(new MessageFileWriter(folder, () => undefined));
  const picture = { Name: 'a', ContentType: 'IMAGE_PNG', Data: Buffer.from('a picture').toString('base64') };
  // The id contains `../` on purpose: `message_../M1` has to become `message_.._M1` and stay in
  // the folder.
  await mailbox.add([
    {
      MessageId: '../M1',
      MessageData: {
        DateTime: new Date('2026-12-24T08:30').toISOString(),
        Subject: 'Panne',
        AttachmentList: [picture],
        Origin: { DeviceId: '4711' },
      },
    },
  ]);
  // The picture sorts first, because `_` comes before the `s` of `_messages.txt`.
  const [attached, text] = (await readdir(folder)).sort();
  expect(attached).toMatch(/^2026-12-24_message_.*\.png$/);
  // The time was given without a zone, so 08:30 is local time everywhere.
  expect((await readFile(join(folder, text!))).toString()).toBe(`08:30:00 Device 4711: Panne, ${attached}\n`);
});
