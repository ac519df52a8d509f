/** Settings, texts and the answers of training mode, for other apps that share this code. */
import { everyLevel } from '../src/settings/builders/levels';
import { imageCapture } from '../src/settings/imageCapture';
import captions from './captions.json';
import { Dispatcher } from './dispatcher';
import { type HostLevel, hostLists } from './hostTours';
import type { BackendState, Operation } from './operation';
import { samples } from './samples';
import { statusMasterData } from './statuses';
import { tourReads } from './tourReads';
import { depot } from './tours';

const spans = (Type: string, Current: string, Available: string) => ({ Type, Current, Available });

const driveTime = {
  EstimatedDrivingTime: {
    Driver: { CardNo: 'DF000012345671', Address: { Name1: 'Jana', Name3: 'Wolf' } },
    DrivingTimes: [
      spans('STEERING_SECTION', '01:30:00', '03:00:00'),
      spans('DAILY_DRIVING_TIME', '01:30:00', '07:30:00'),
      spans('WEEKLY_DRIVING_TIME', '19:30:00', '36:30:00'),
      spans('DOUBLE_WEEKLY_DRIVING_TIME', '61:00:00', '29:00:00'),
    ],
    ShiftTimes: [
      spans('SHIFT_TIME', '02:15:00', '10:45:00'),
      spans('WEEKLY_SHIFT_TIME', '26:00:00', '34:00:00'),
    ],
    WorkingTimes: [spans('DAILY_WORKING_TIME', '02:15:00', '07:45:00')],
    ExtendedDailyDrivingTimes: 0,
    ReducedDailyRests: 1,
    CurrentRest: '00:00:00',
    NeededRest: '00:45:00',
  },
};

const olderDriveTime = {
  current_driving_period: '01:30:00',
  cnt_of_daily_driving_periods: '01:30:00',
  available_daily_driving_period: '07:30:00',
  limit_of_daily_driving_period: '09:00:00',
};

/** Returns the tours of today for training mode, and an update that adds a pickup. */
function createTrainingTours({ dispatcher }: BackendState) {
  const practice = new Dispatcher();
  practice.tours = dispatcher.tours;
  const tours = practice.planFor();
  for (const level of Object.keys(hostLists) as HostLevel[])
    for (const { TaskId } of tours[hostLists[level]]) practice.answersOf('').add(TaskId, 'MAD');
  const [first] = practice.tours;
  if (first) practice.change({ addPickup: first.id });
  return { tours, update: practice.updateFor('', () => true, false) };
}

async function trainingData(state: BackendState): Promise<object> {
  const { tours, update } = createTrainingTours(state);
  const ofTours = (GroupageService: object) => ({ data: { Response: { GroupageService } } });
  const ask = async (operations: Record<string, Operation>, operation: string, Reqdata: object) => ({
    data: await operations[operation]!({ operation, parameters: { Reqdata }, headers: {} }, state),
  });
  const ProRefIds = tours.ProcessElementList.map(({ RefId }) => RefId);
  return {
    trainingData: ofTours(tours),
    trainingDataSorting: ofTours(tours),
    trainingDataUpdate: ofTours(update.GroupageService),
    trainingDataDelete: ofTours(update.GroupageServiceDelete),
    trainingDataReroute: ofTours(update.GroupageServiceReroute),
    trainingDataStatusSync: ofTours(update.GroupageServiceStatusSync),
    trainingDataEtaUpdate: await ask(tourReads, 'ETA/json/FetchETAData', { ProRefIds }),
    trainingDataTemperature: await ask(samples, 'MeasuringData/json/GetMeasuringData', {}),
    trainingDataCargoCapacity: await ask(samples, 'CargoCapacityManagement/json/Analyze', { Images: [] }),
    trainingDataMessages: {
      data: {
        Response: {
          TextMessages: [
            {
              MessageId: 'P1',
              MessageData: { DateTime: new Date().toISOString(), Subject: 'Übung', Message: 'Viel Erfolg!' },
            },
          ],
        },
      },
    },
    trainingDataDriveTime: { data: { Result: olderDriveTime } },
    trainingDataDriveTimeForQorE: { Response: driveTime },
  };
}

const addressee = (label: string, group: string, parts: object = {}) => ({
  label,
  group: [group],
  comObj: { branch: '12', ...parts },
});

const masterData = {
  status: statusMasterData,
  comObject: [
    {
      label: depot.name,
      comObjs: [
        addressee(depot.name, 'BRANCH'),
        addressee('Tor 1', 'GATE', { storagePoint: '1', storagePointType: 'GATE' }),
        addressee('Halle 1', 'HALL', { storageArea: '1', storageAreaType: 'HALL' }),
      ],
    },
  ],
  masterChamber: [
    {
      checkpoint: ['GROUPAGE_SERVICE_DELIVERY', 'GROUPAGE_SERVICE_PICKUP'],
      chamberTypes: [
        { id: 'FROZEN', name: 'Frozen', stylesheet: 'mox-blue' },
        { id: 'FRESH', name: 'Fresh', stylesheet: 'mox-green' },
      ],
    },
  ],
  branding: ':root { accent-color: #0a7d4f; }',
};

/**
 * If the app reads all tours again, this setting gives each task the last status that a device has reported for it.
 * Statuses that are missing in the master data are left out.
 */
const core = { groupage: { allowUpdateStatusRule: everyLevel('!!master') } };

/**
 * Returns the texts for the subjects of photos. Pages look for these texts below the name of a photo rule, so each rule
 * gets the same texts.
 */
function nameSubjects(): object {
  const { subjects, ...others } = captions.imageCapture;
  const texts = { subjectInstruction: subjects, subjectText: subjects };
  const ofRules = Object.keys(imageCapture().rules).map((rule) => [rule, texts]);
  return { ...others, ...Object.fromEntries(ofRules) };
}

const texts = { ...captions, imageCapture: nameSubjects() };

/** The version of settings and texts. They only change when the back-end is restarted. */
const started = new Date().toISOString();

/**
 * Returns the configuration, unless the app already has this version. The version contains the date, because the
 * configuration contains the tours of the day, for training mode.
 */
const getConfiguration: Operation = async ({ parameters }, state) => {
  const { SoftwareVersion, VersionLabel } = parameters.Reqdata;
  const label = `${new Date().toLocaleDateString('sv')} ${started}`;
  if (VersionLabel === label) return { Response: {} };
  const ConfigPackage = { core, masterData: { ...masterData, trainingData: await trainingData(state) } };
  return { Response: { SoftwareVersion, VersionLabel: label, ConfigPackage } };
};

export const configuration: Record<string, Operation> = {
  'DeviceConfig/json/CheckMdtConfigPackageByDeviceAsJson': getConfiguration,
  'DeviceConfig/json/GetMdtConfigPackageByDeviceAsJson': getConfiguration,
  'DeviceConfig/json/MdtConfigPackageActivated': () => ({}),
  /** Returns English texts for the screens of other apps. `src/translations/` does not contain them. */
  'DeviceConfig/json/GetQoreTranslations': ({ parameters }) => {
    const languages: { Code: string; LastRequestTime?: string }[] = parameters.Reqdata.Languages ?? [];
    const isNew = languages.some(
      ({ Code, LastRequestTime = '' }) => Code === 'en' && LastRequestTime < started,
    );
    return { Result: isNew ? { en: texts } : {} };
  },
};
