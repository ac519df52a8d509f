/*
 * Checks how takeBatch cuts a list of unsent processings into requests. Short texts such as "300B"
 * stand for processings, so a whole queue and its expected batches fit on one line.
 */
import { expect, test } from 'vitest';
import { GroupageSet } from '../data/groupage/groupageSet';
import { makeTask } from '../data/groupage/testing/makeSet';
import type { UnsentProcessing } from '../repository/unsentProcessings';
import { takeBatch } from './batch';

/** Makes a processing. "300B" has 300 statuses for the interface B. */
function processing(text: string): UnsentProcessing {
  const set = new GroupageSet();
  for (let i = 0; i < Number.parseInt(text, 10); i++) set.addItem(makeTask(`U${i}`));
  const name = text.replace(/\d/g, '');
  // Without a letter there is no interface; null is a key of its own and does not match "A".
  const processingProcess = name ? { interface: name } : null;
  return { processingRefId: text, status: [set], tasks: new GroupageSet(), processingProcess } as never;
}

test.each([
  ['300 150 100', '300 150, 100'],
  ['700 1', '700, 1'],
  ['1A 2A 3B 4A', '1A 2A, 3B, 4A'],
  ['1 2A 3', '1, 2A, 3'],
  ['200 300 1', '200 300, 1'],
])('work for the same interface is sent together, up to 500 statuses: %s', (given, expected) => {
  // Takes batches off the front until nothing is left. In the first case 300 + 150 is 450, and
  // another 100 would exceed 500.
  let processings = given.split(' ').map(processing);
  const batches: string[] = [];
  while (processings.length > 0) {
    const batch = takeBatch(processings, () => 1);
    batches.push(batch.map(({ processingRefId }) => processingRefId).join(' '));
    processings = processings.slice(batch.length);
  }
  expect(batches.join(', ')).toBe(expected);
});

test('photos do not make a request too long', () => {
  // The first two make 1,000,000 characters, below 2 ** 20 (1,048,576); the third would exceed it.
  const sizes = [600_000, 400_000, 100_000];
  const processings = sizes.map((size) => processing(String(size / 100_000)));
  const getLength = (given: UnsentProcessing) => sizes[processings.indexOf(given)]!;
  expect(takeBatch(processings, getLength)).toHaveLength(2);
  expect(takeBatch([processing('1')], () => 5_000_000)).toHaveLength(1);
});
