// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { modelWith } from '../testing/modelWith';

// The second row stands for a download that ended without any bytes, so the installer must get no
// call.
test.each([
  [new ArrayBuffer(3), 1],
  [new ArrayBuffer(0), 0],
])('a new version is only installed when it has arrived: %j', async (content, count) => {
  const startStandaloneUpdate = vi.fn(async () => undefined);
  const model = modelWith({
    file: { getDataUri: (name: string) => name, writeFile: async () => undefined },
    webService: { getQorEApkByVersion: async () => content },
    device: { startStandaloneUpdate },
  });
  // An empty download rejects, and the test counts installer calls only, so the rejection is
  // swallowed here.
  await model.startStandaloneUpdate('2.0').catch(() => undefined);
  expect(startStandaloneUpdate).toHaveBeenCalledTimes(count);
});
