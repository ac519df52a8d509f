/*
 * Saves three requests, changes one and damages another, then checks the order in which they are
 * loaded and what each way of deleting leaves behind.
 */
import { expect, test, vi } from 'vitest';
import { sql } from './sql';
import { startRepository } from './testing/startRepository';

test('the most urgent online task comes first, and one with unreadable parameters does not block others', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const repository = await startRepository();
  const notifyError = vi.spyOn(repository.errorHandler, 'notifyError');
  const ids = [
    await repository.saveOnlineTask(3, 4),
    await repository.saveOnlineTask(1, 7, { tour: 1 }),
    await repository.saveOnlineTask(3, 4, 'text'),
  ];
  await repository.setOnlineTaskTriesCount(ids[1], 5);
  await repository.write(sql`UPDATE online_task SET parameters = '{' WHERE id = ${ids[2]}`);
  // Priority 7 comes before 4, and equal priorities follow their ids, so `ids[0]` precedes
  // `ids[2]`. The missing parameters of `ids[0]` are stored as NULL and read as `{}` without an
  // error. The text '{' cannot be parsed and is the one error reported.
  expect(await repository.loadOnlineTasks()).toEqual([
    { dbId: ids[1], category: 1, priority: 7, tries: 5, parameters: { tour: 1 } },
    { dbId: ids[0], category: 3, priority: 4, tries: 0, parameters: {} },
    { dbId: ids[2], category: 3, priority: 4, tries: 0, parameters: {} },
  ]);
  expect(notifyError).toHaveBeenCalledOnce();

  const left = async () => (await repository.loadOnlineTasks()).map(({ dbId }) => dbId);
  await repository.deleteOnlineTaskById(ids[0]);
  expect(await left()).toEqual([ids[1], ids[2]]);
  await repository.deleteOnlineTasks(3);
  expect(await left()).toEqual([ids[1]]);
  await repository.deleteOnlineTasks();
  expect(await left()).toEqual([]);
});
