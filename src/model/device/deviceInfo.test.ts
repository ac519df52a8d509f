// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { modelWith } from '../testing/modelWith';

// Missing groups and null both give null. In the last row, the group without a name is dropped and
// the unnamed current group becomes ''.
test.each([
  [{}, null],
  [{ DeviceGroups: null, CurrentDeviceGroup: null }, null],
  [
    { DeviceGroups: [{ Name: 'A' }, { Name: '' }], CurrentDeviceGroup: {} },
    { group: '', groupNames: ['A'] },
  ],
])('groups of devices are read from the answer %j', async (answer, groups) => {
  const model = modelWith({ navigation: {}, webService: { getQoreDeviceConfigGroups: async () => answer } });
  expect(await model.getQoreDeviceConfigGroups()).toEqual(groups);
});

test('a changed licence of the navigation app is sent to the back-end, even if there is none any more', () => {
  const requestSetDeviceInfo = vi.fn(async () => undefined);
  const savePersistantData = vi.fn(async () => undefined);
  const model = modelWith({ navigation: {}, requestSetDeviceInfo, savePersistantData });
  // The licence starts as '', so the first null is no change. 'N1' is saved once although it comes
  // twice, the next null is saved as '', and undefined then changes nothing: two texts saved and
  // two requests.
  for (const id of [null, 'N1', 'N1', null, undefined]) model.saveNavigationLicence(id);
  expect(savePersistantData.mock.calls).toEqual([
    ['navigationDeviceId', 'N1'],
    ['navigationDeviceId', ''],
  ]);
  expect(requestSetDeviceInfo).toHaveBeenCalledTimes(2);
});
