import type { CallParams } from '../../../contracts/baseVm';
import { moment } from '../../../core/date';
import { idTemplates } from '../../base/idTemplates';
import { GroupageVm } from '../../groupageVm';
import type { GroupageParent } from '../groupageParent';

const openModules: GroupageVm[] = [];

/** Contains the device id, because templates of labels use it. `GroupageParent` only requires the branch. */
const registration = { branch: () => '12', deviceId: () => '7' };

const acceptInput = (input: string) => ({
  dataType: '',
  filtered: input,
  valid: true,
  ruleType: '',
  output: { id: input, chamberId: input, type: 'C' },
});

/**
 * Creates the view model for the tours of a new module.
 *
 * @param members replace or complete the members of the module's own view model
 */
export function openModule(callParams: CallParams = {}, members: Partial<GroupageParent> = {}): GroupageVm {
  const tours = new GroupageVm({
    module: { description: 'test' },
    callParams,
    subscriptions: [],
    currentDateTime: () => moment(),
    i18nTranslate: (key) => key,
    getPositionDistance: () => 0,
    getGpsTrackDistance: () => 0,
    checkKeyboardInput: acceptInput,
    checkScannerInput: acceptInput,
    ...idTemplates,
    useOrderManagementProcessing: () => false,
    software: { launchApplicationByUri: () => true },
    image: { markImages: async ({ content }) => `marked ${content}` },
    isEquivalent: (a, b) => JSON.stringify(a) === JSON.stringify(b),
    registration,
    ...members,
  });
  openModules.push(tours);
  return tours;
}

export function closeModules(): void {
  for (const module of openModules.splice(0)) module.destroy();
}
