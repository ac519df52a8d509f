import { Inject } from '../core/dependencyInjection';
import type { Contents } from '../core/handOn';
import { OpenWork } from './driverWork/openWork';
import { PausedProcessings } from './driverWork/pausedProcessings';
import { Processings } from './driverWork/processings';
import { WorkTransmission } from './driverWork/workTransmission';
import { Practice } from './practice';
import { StoredTexts } from './storedTexts';
import { AddressMasterData } from './tourData/addressMasterData';
import { StoredTours } from './tourData/storedTours';
import { TourState } from './tourData/tourState';
import { UpdateLocks } from './tourData/updateLocks';
import { TrainingMode } from './trainingMode';

/** What the model consists of. Each part owns its state, and declares what it needs of the others. */
export abstract class Parts {
  @Inject(() => StoredTexts) readonly storedTexts!: StoredTexts;
  @Inject(() => AddressMasterData) readonly addressMasterData!: AddressMasterData;
  @Inject(() => StoredTours) readonly storedTours!: StoredTours;
  @Inject(() => TourState) readonly tourState!: TourState;
  @Inject(() => UpdateLocks) readonly updateLocks!: UpdateLocks;
  @Inject(() => OpenWork) readonly openWork!: OpenWork;
  @Inject(() => WorkTransmission) readonly workTransmission!: WorkTransmission;
  @Inject(() => Processings) readonly processings!: Processings;
  @Inject(() => PausedProcessings) readonly pausedProcessings!: PausedProcessings;
  @Inject(() => Practice) readonly practice!: Practice;
  @Inject(() => TrainingMode) readonly trainingMode!: TrainingMode;
}

/** What view models, settings and templates find here, by the part of the model that does it. */
// biome-ignore format: a table
export const contents = {
  tourState: [
    'tourStateChangedEvent', 'getTourState', 'setTourState', 'getLastTourState', 'setLastTourState',
    'getTourContextNo', 'setTourContextNo', 'getCurrentLocationId', 'setCurrentLocationId', 'getLineCode',
    'setLineCode', 'getGateObject', 'setGateObject',
  ],
  updateLocks: ['getActiveUpdateLock', 'lockUpdates', 'unlockUpdates', 'executeWithinUpdateLock'],
  openWork: ['check4ResumableProcessings', 'getResumableProcessings'],
  processings: [
    'beginProcessing', 'saveStatusWithinProcessing', 'saveNewGroupageItemsWithinProcessing',
    'endProcessing', 'abortProcessing',
  ],
  pausedProcessings: [
    'pauseProcessing', 'continueProcessing', 'disableResumeProcessing',
    'disableResumeProcessingAfterLogout', 'abortPreliminaryProcessings',
  ],
  practice: ['trainingModeChangedEvent', 'practiceEndedEvent', 'isTrainingModeEnabled'],
  trainingMode: ['isTrainingModeWanted', 'setTrainingMode', 'noteCoupling', 'takeNotedCouplings'],
} as const satisfies Contents<Parts>;
