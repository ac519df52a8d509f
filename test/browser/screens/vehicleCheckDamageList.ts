/*
 * Describes the damage list with three choices, the first of them checked.
 */
import { observable } from 'knockout';
import { makeCheck } from '../../../src/packages/vehicleCheck/testing/check';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

/**
 * Builds the minimal shape of a choice: a name and an observable check mark.
 */
const position = (name: string, isChecked: boolean) => ({ name, meta: { checked: observable(isChecked) } });

export default {
  template: 'modules/vehicleCheckDamageList',
  get members() {
    const check = makeCheck();
    const entries = [position('mechanical', true), position('technical', false), position('other', false)];
    // The cast lets this hand-made object stand in for a real area.
    check.activeData({ name: 'damage', entries: {}, addInfos: [{ entries }] } as never);
    // Records the body area as the one visited before.
    check.previousActiveData(check.area('body'));
    return { vehicleCheck: check };
  },
} satisfies Screen;
