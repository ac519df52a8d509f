// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { modelWith } from '../testing/modelWith';

/**
 * The radius search and the name search are sent together in each row, so one call shows both how
 * a search is completed and how one passes through unchanged.
 */
const radius = { type: 'RADIUS_SEARCH', radius: 500 };
const name = { type: 'ADDRESS_FILTER_LIKE', name1: 'M' };
const here = { latitude: 51, longitude: 9 };

// Each row holds the mode, the registered branch, the configured branches, whether a position is
// known, and the expected branches with the first search. An undefined last entry means that the
// web service must not be asked at all.
test.each([
  ['no', '', [], true, [undefined, { ...radius, ...here }]],
  ['registration', 'B1', [], false, [['B1'], radius]],
  ['registration', '', [], true, undefined],
  ['configuration', 'B1', ['B2', 'B3'], true, [['B2', 'B3'], { ...radius, ...here }]],
  ['configuration', 'B1', [], true, undefined],
])(
  'customers are searched in the branches of the settings: %s %s %j',
  async (mode, branch, branches, isLocated, asked) => {
    const getCustomerMasterData = vi.fn(async (..._question: unknown[]) => ({ customers: ['found'] }));
    const model = modelWith({
      webService: { getCustomerMasterData },
      registration: { getBranch: () => branch },
      geoModule: { currentPosition: () => (isLocated ? { coord: here } : null) },
      mdSettings: { getGroup: () => ({ customer: mode, customerBranches: branches }) },
    });
    expect(await model.searchCustomerMasterDataAddress([radius, name])).toEqual(asked ? ['found'] : []);
    expect(getCustomerMasterData.mock.calls).toEqual(asked ? [[asked[0], undefined, [asked[1], name]]] : []);
  },
);
