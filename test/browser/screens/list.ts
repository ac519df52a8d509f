import { observable } from 'knockout';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

/** Its rows come with a configuration. */
export default {
  template: 'modules/list',
  members: { groupage: { activeData: observable(null) } },
} satisfies Screen;
