/*
 * Checks what happens when an object that is still in use is saved after its row was deleted and
 * perhaps loaded again under another row id. The tests save objects, delete their rows, save new
 * objects with the same identity, and then save the old ones again. The changes must reach the
 * matching row and leave the others alone. All tests use the `repository` that is started anew
 * before each one.
 */
import { beforeEach, expect, test } from 'vitest';
import { LoadingUnit } from '../data/loadingUnit';
import { Message } from '../data/message';
import { MiscItem } from '../data/miscItem';
import type { Repository } from './repository';
import { startRepository } from './testing/startRepository';

let repository: Repository;

beforeEach(async () => {
  repository = await startRepository();
});

/**
 * The functions read `repository` only when they are called, because it has no value yet when this
 * object is built.
 */
const items = {
  key: {
    make: (ident: string) => Object.assign(new MiscItem(), { ident }),
    save: (item: MiscItem) => repository.saveMiscItem(item),
    clear: () => repository.deleteMiscItems(),
    load: async () => {
      const found = await repository.loadMiscItems();
      return found.map(({ dbId, ident, currentStatus }) => [dbId, ident, currentStatus]);
    },
  },
  unit: {
    make: (equipmentId: string) => Object.assign(new LoadingUnit(), { equipmentId }),
    save: (unit: LoadingUnit) => repository.saveLoadingUnit(unit),
    clear: () => repository.deleteLoadingUnits(),
    load: async () => {
      const found = (await repository.loadLoadingUnits('INVENTORY_HUB')).loadingUnits();
      // Reversed so that units and keys can be compared with the same expected list.
      return found
        .map(({ dbId, equipmentId, currentStatus }) => [dbId, equipmentId, currentStatus])
        .reverse();
    },
  },
};

test.each(['key', 'unit'] as const)(
  'an entry for a %s that was deleted and loaded again changes the new row, and no other one',
  async (kind) => {
    const { make, save, clear, load } = items[kind] as (typeof items)['key'];
    const [shown, lost] = [make('A'), make('B')];
    await save(shown);
    await save(lost);
    await clear();
    // C is saved before the new A, so if row ids are given out again, the old id of A now belongs
    // to C.
    const [other, fetched] = [make('C'), make('A')];
    await save(other);
    await save(fetched);
    for (const item of [shown, lost]) {
      item.currentStatus = 'HERE';
      await save(item);
    }
    expect(shown.dbId).toBe(fetched.dbId);
    // B was not loaded again, so it gets a row of its own. C keeps its empty status.
    expect(await load()).toEqual([
      [lost.dbId, 'B', 'HERE'],
      [other.dbId, 'C', ''],
      [fetched.dbId, 'A', 'HERE'],
    ]);
  },
);

test('the entries of a unit at different stops are sent separately, in their order', async () => {
  const unit = Object.assign(new LoadingUnit(), { equipmentId: 'WB7' });
  // One object is saved three times. The second entry for K2 replaces the first, but K1 stays
  // separate, so two are left to send.
  for (const [addrId, currentStatus] of [
    ['K1', 'TAKEN'],
    ['K2', 'GIVEN'],
    ['K2', 'DAMAGED'],
  ]) {
    Object.assign(unit, { addrId, currentStatus });
    await repository.saveLoadingUnit(unit);
  }
  const unsent = (await repository.loadUnsentLoadingUnits()).loadingUnits();
  expect(unsent.map(({ addrId, currentStatus }) => `${addrId} ${currentStatus}`)).toEqual([
    'K1 TAKEN',
    'K2 DAMAGED',
  ]);
});

test('a deleted message that was loaded again can be marked as read, and others stay deleted', async () => {
  const make = (messageId: string) => Object.assign(new Message(), { messageId });
  const shown = [make('1'), make('2')];
  for (const message of shown) await repository.saveSingleMessage(message);
  await repository.deleteMessages(shown);
  // Only message 2 comes back. Marking message 1 as read must not restore it.
  await repository.saveMessageSet({ messages: [make('3'), make('2')] } as never);
  for (const message of shown) {
    message.currentStatus.read = true;
    await repository.saveSingleMessage(message);
  }
  const { messages } = await repository.loadMessengerData();
  expect(messages.map(({ messageId, currentStatus }) => `${messageId} ${currentStatus.read}`).sort()).toEqual(
    ['2 true', '3 false'],
  );
  // The old objects can also delete the row that was loaded again.
  await repository.deleteMessages(shown);
  expect((await repository.loadMessengerData()).messages.map(({ messageId }) => messageId)).toEqual(['3']);
});
