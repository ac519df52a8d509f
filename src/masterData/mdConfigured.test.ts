// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { provideServices } from '../application/providedServices';
import { Container } from '../core/dependencyInjection';
import { ErrorHandler } from '../core/errorHandler';
import { MdBranding } from './mdBranding';
import { MdChamber } from './mdChamber';
import { MdComObject } from './mdComObject';
import { MdSettings } from './mdSettings';
import { MdTrainingData } from './mdTrainingData';

provideServices();
const settings = Container.get(MdSettings);
/**
 * The settings stay in place after a test, so each test configures its own before it initialises a
 * manager. A later call reaches that manager without another initialize.
 */
const configure = (masterData: object) => settings.setTemporarySettings({ masterData });
/**
 * Faulty settings are reported, not thrown. The empty replacement lets the tests count the
 * reports.
 */
const notify = vi.spyOn(Container.get(ErrorHandler), 'notifyError').mockImplementation(() => undefined);

beforeEach(() => {
  notify.mockClear();
});

test('addressees are found by group and branch, until a configuration has none', async () => {
  const gate = { label: 'Gate', group: ['in', 'out'], comObj: { branch: '1', storagePoint: '7' } };
  // The branch is a number here and text in the gate, yet both must be found under "1".
  const office = { label: 'Office', comObj: { branch: 1, department: 'D' } };
  configure({ comObject: [{ label: 'Places', comObjs: [gate, office] }] });
  const addressees = new MdComObject();
  await addressees.initialize();
  const labelsOf = (entries: { label?: string }[]) => entries.map(({ label }) => label);
  expect([addressees.getByGroup('in'), addressees.getByGroup('out')].map(labelsOf)).toEqual([
    ['Gate'],
    ['Gate'],
  ]);
  // Entries keep their configured order, so the second one is the office, and leaving out its
  // comId leaves the gate.
  const [, { comIdObject }] = addressees.getByBranch('1');
  expect(labelsOf(addressees.getByBranch('1', comIdObject.comId))).toEqual(['Gate']);
  expect(addressees.getLabel()).toEqual(['Places']);
  expect(Object.keys(office), 'the settings stay as they are').toEqual(['label', 'comObj']);

  configure({ comObject: [] });
  expect([addressees.getData(), addressees.getByGroup('in'), addressees.getByBranch('1')]).toEqual([
    [],
    [],
    [],
  ]);
});

test('chambers belong to checkpoints, and stay as they are if a configuration has faulty ones', async () => {
  const frozen = { id: 'F', name: 'Frozen', stylesheet: 'blue' };
  // The second entry names no checkpoint, so its list of checkpoints is empty and getChamberTypes
  // never finds it.
  configure({ masterChamber: [{ checkpoint: ['LOAD'], chamberTypes: [frozen] }, { chamberTypes: [{}] }] });
  const chambers = new MdChamber();
  await chambers.initialize();
  // Without chamberTypes, update throws before it assigns the new list, so the former chambers
  // remain.
  configure({ masterChamber: [{ checkpoint: ['LOAD'] }] });
  expect(notify).toHaveBeenCalledOnce();
  expect(chambers.getChamberTypes('LOAD')).toEqual([frozen]);
  expect(`${chambers.getChamberByType('F', 'LOAD')}`).toBe('Frozen');
  expect(chambers.getChamberByType('F', 'UNLOAD')).toBeNull();
});

test('the colours of the company are stored for the next start, and deleted with their setting', async () => {
  // The element must be in the page before initialize, because update looks it up by its id.
  document.body.innerHTML = '<style id="mdBranding"></style>';
  const page = document.getElementById('mdBranding');
  configure({ branding: '.mox-page { color: red }' });
  await new MdBranding().initialize();
  expect([page?.textContent, localStorage.getItem('mdBranding')]).toEqual(
    Array(2).fill('.mox-page { color: red }'),
  );
  // A missing setting counts as empty text, which empties the element and removes the stored item.
  configure({});
  expect([page?.textContent, localStorage.getItem('mdBranding')]).toEqual(['', null]);
});

test('an unreadable recorded answer replaces neither the former one nor others', async () => {
  configure({ trainingData: { trainingData: '{"data": 1}' } });
  const answers = new MdTrainingData();
  await answers.initialize();
  expect([answers.getData(), answers.getEtaUpdate()]).toEqual([{ data: 1 }, null]);
  // The first text is cut off and cannot be parsed, so its former answer stays, while the valid
  // second one is taken.
  configure({ trainingData: { trainingData: '{"data":', trainingDataEtaUpdate: { data: 2 } } });
  // Reading both answers twice shows that repeated reads do not report the same error again.
  for (const _ of [1, 2])
    expect([answers.getData(), answers.getEtaUpdate()]).toEqual([{ data: 1 }, { data: 2 }]);
  expect(notify).toHaveBeenCalledOnce();
});
