// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { createLogStore } from '../../platform/testing/sqlite';
import { Container } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Reporting } from '../device/reporting';
import { logErrors } from './errorLog';

test('an unexpected error is stored at once, because the app may end', async () => {
  // Keeps the expected error out of the test output.
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const store = createLogStore();
  Container.get(Reporting).initialize(store);
  logErrors();
  ignoreError(new TypeError('No such page'));
  // The test itself neither waits nor flushes the buffer, so the record can only be found if the
  // error handler has flushed it.
  const [record] = await store.searchReportEntries(['MOXCNTRLSYNC']);
  expect(record?.values).toContain('No such page');
});
