import type { Model } from '../../model/model';
import { type Shown, show } from '../base/facts';
import { follow } from '../base/subscriptions';
import type { GroupageVm } from '../groupageVm';

const ofTour = {
  lastTourState: (model: Model) => model.getLastTourState(),
  tourState: (model: Model) => model.getTourState(),
};

const ofPlace = {
  insideDepotGeofence: (model: Model) => model.getInsideDepotGeofence(),
  insideVehicleGeofence: (model: Model) => model.getInsideVehicleGeofence(),
  insideStopGeofence: (model: Model) => model.getInsideStopGeofence(),
  insideTourGeofence: (model: Model) => model.getInsideTourGeofence(),
};

/** The driving states: 0 if the vehicle stands, 1 if it drives. */
const ofDriving = {
  drivingState: (model: Model) => model.getDrivingState(),
  drivingStateD8: (model: Model) => model.getDrivingStateD8(),
};

const ofVehicleCheck = { vehicleCheckDone: (model: Model) => model.getVehicleCheckDone() };
const ofPause = { activeDriverPause: (model: Model) => model.getActiveDriverPause() };

/** The state of the tour and the vehicle, for pages. */
export type ModelState = Shown<
  typeof ofTour & typeof ofPlace & typeof ofDriving & typeof ofVehicleCheck & typeof ofPause
>;

/** Copies the state of the model to the view model, now and after each change, until the module ends. */
export function followModelState(viewModel: GroupageVm): void {
  const { baseVm, model, geofenceTraMatchCon } = viewModel;
  const showTour = () => show(viewModel, ofTour, model);
  const showPlace = () => {
    show(viewModel, ofPlace, model);
    geofenceTraMatchCon([...model.getGeofenceTraMatchCon()]);
  };
  const showDriving = () => show(viewModel, ofDriving, model);
  const showVehicleCheck = () => show(viewModel, ofVehicleCheck, model);
  const showPause = () => show(viewModel, ofPause, model);
  for (const showFacts of [showTour, showPlace, showDriving, showVehicleCheck, showPause]) showFacts();

  const { tourStateChangedEvent, geofenceStateChangedEvent, vehicleCheckDoneChangedEvent } = model;
  follow(baseVm, tourStateChangedEvent.add, tourStateChangedEvent.remove, showTour);
  follow(baseVm, geofenceStateChangedEvent.add, geofenceStateChangedEvent.remove, showPlace);
  for (const event of [model.drivingStateChangedEvent, model.drivingStateChangedD8Event])
    follow(baseVm, event.add, event.remove, showDriving);
  follow(baseVm, vehicleCheckDoneChangedEvent.add, vehicleCheckDoneChangedEvent.remove, showVehicleCheck);
  baseVm.subscriptions.push(model.onActiveDriverPauseChanged(showPause));
}
