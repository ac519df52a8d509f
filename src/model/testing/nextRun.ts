import { Container } from '../../core/dependencyInjection';
import { OpenWork } from '../driverWork/openWork';
import { PausedProcessings } from '../driverWork/pausedProcessings';
import { Processings } from '../driverWork/processings';
import { WorkTransmission } from '../driverWork/workTransmission';
import { Practice } from '../practice';
import { StoredTexts } from '../storedTexts';
import { StoredTours } from '../tourData/storedTours';
import { TourState } from '../tourData/tourState';
import { UpdateLocks } from '../tourData/updateLocks';
import { TrainingMode } from '../trainingMode';

const parts = [
  StoredTexts,
  StoredTours,
  TourState,
  UpdateLocks,
  Practice,
  TrainingMode,
  OpenWork,
  WorkTransmission,
  Processings,
  PausedProcessings,
];

/** The next model has its parts anew, as after a restart of the app. */
export function forgetLastRun(): void {
  for (const part of parts) Container.provide<object>(part, () => new part());
}
