/*
 * Runs `Reports` on the tours of a new `Dispatcher`, once with a writer on a temporary folder and
 * once without. The first test follows a request to the files and log lines that result, the
 * second shows that a refused request leaves nothing behind.
 */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { Dispatcher } from './dispatcher';
import { type HostStatuses, Reports } from './reports';
import { TourFileWriter } from './tourFileWriter';

/**
 * The text has no offset, so it is read as local time and sent as UTC. Printed in local time, it
 * shows the same clock time in every time zone.
 */
const at = (time: string) => new Date(`2026-12-24T${time}`).toISOString();
const status = (Value: string, time: string, StatusAddInfo: object = {}) => ({
  Status: { Value, DateTime: at(time), StatusAddInfo },
});
const signature = {
  Name: 'Eva',
  Signature: { Type: 'PNG', Data: Buffer.from('a signature').toString('base64') },
};

/**
 * Both jobs refer to container A, so both lines name the signer, but only the first record carries
 * the signature.
 */
const delivered: HostStatuses = {
  ContainerElementList: [{ StatusAddInfo: { ContainerRefId: 'A', Signer: signature } }],
  TransactionElementList: [{ TaskId: 'T4711-1', ...status('ATCL', '07:30') }],
  JobElementList: [
    { TaskId: 'T4711-1-1', ...status('C50', '07:41', { ContainerRefId: 'A' }) },
    { TaskId: 'T4711-1-2', ...status('C50', '07:42', { ContainerRefId: 'A', Remark: 'Wet,\nbut whole' }) },
  ],
};

test('the reports about a tour are written into a readable file, with their pictures next to it', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'received-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const lines: string[] = [];
  const reports = new Reports(new Dispatcher(), new TourFileWriter(folder, (line) => lines.push(line)));
  await reports.take(null, [delivered]);
  // The empty rest proves that the shared signature was saved only once.
  const [text, picture, ...others] = (await readdir(folder)).sort();
  expect([text, others]).toEqual(['2026-12-24_tour_4711.txt', []]);
  const told = [
    '07:30:00 Gartenmarkt Linde: ATCL',
    `07:41:00 Consignment 47110101 for Gartenmarkt Linde: C50, signed by Eva, ${picture}`,
    '07:42:00 Consignment 47110102 for Gartenmarkt Linde: C50, "Wet,\\nbut whole", signed by Eva',
  ];
  expect((await readFile(join(folder, text!))).toString()).toBe(`${told.join('\n')}\n`);
  expect((await readFile(join(folder, picture!))).toString()).toBe('a signature');
  expect(lines).toEqual(told.map((line) => `Tour 4711, ${line}`));
});

test('a request is refused as a whole if it contains an unknown task', async () => {
  const reports = new Reports(new Dispatcher());
  const wrong = { UnitElementList: [{ TaskId: 'U1', ...status('C50', '07:43') }] };
  // `delivered` is valid and comes first, yet it must not be stored: all lists are read before
  // anything is added.
  await expect(reports.take(null, [delivered, wrong])).rejects.toThrow('There is no task U1');
  // J is a new task and can be placed, but its parent S has no element of its own.
  const additions = {
    MappingElementList: [{ Parent: { MappingId: 'S' }, Child: { MappingId: 'J' } }],
    JobElementList: [{ MappingId: 'J', TaskId: null }],
  };
  await expect(reports.take(additions)).rejects.toThrow('There is no element with the mapping id S');
  expect([reports.statuses, reports.added]).toEqual([[], []]);
});
