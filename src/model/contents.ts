import { Inject } from '../core/dependencyInjection';
import type { Contents } from '../core/handOn';
import { OpenWork } from './driverWork/openWork';
import { PausedProcessings } from './driverWork/pausedProcessings';
import { Processings } from './driverWork/processings';
import { WorkTransmission } from './driverWork/workTransmission';
import { Practice } from './practice/practice';
import { TrainingMode } from './practice/trainingMode';
import { StoredTexts } from './storedTexts';
import { AddressMasterData } from './tours/addressMasterData';
import { StoredTours } from './tours/storedTours';
import { TourState } from './tours/tourState';
import { UpdateLocks } from './tours/updateLocks';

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
