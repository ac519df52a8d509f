import { observable } from 'knockout';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

/** This page is empty, because its rows are defined by a configuration. */
export default {
  template: 'modules/list',
  members: { groupage: { activeData: observable(null) } },
} satisfies Screen;
