/*
 * Mirrors the model's tour, geofence, driving, vehicle check and pause state in the view model.
 * The tables pair member names with functions that read the model, and `ModelState` is derived
 * from the same tables, so names and types stay in step. `followModelState` copies everything once
 * and then repeats the matching part after each change event.
 */
import type { Model } from '../../model/model';
import { type ObservablesOf, updateObservables } from '../base/observables';
import { subscribe } from '../base/subscriptions';
import type { GroupageVm } from '../groupageVm';

/**
 * The tables are split by the event that announces a change, so an event rereads only its own
 * group.
 */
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
export type ModelState = ObservablesOf<
  typeof ofTour & typeof ofPlace & typeof ofDriving & typeof ofVehicleCheck & typeof ofPause
>;

/** Copies the state of the model to the view model, now and after each change, until the module ends. */
export function followModelState(viewModel: GroupageVm): void {
  const { baseVm, model, geofenceTraMatchCon } = viewModel;
  const showTour = () => updateObservables(viewModel, ofTour, model);
  const showPlace = () => {
    updateObservables(viewModel, ofPlace, model);
    // The spread hands over a new array, so adding or removing stops in one list does not alter
    // the other.
    geofenceTraMatchCon([...model.getGeofenceTraMatchCon()]);
  };
  const showDriving = () => updateObservables(viewModel, ofDriving, model);
  const showVehicleCheck = () => updateObservables(viewModel, ofVehicleCheck, model);
  const showPause = () => updateObservables(viewModel, ofPause, model);
  // Events report only later changes, so without this first pass the pages would lack the current
  // state until something changes.
  for (const showFacts of [showTour, showPlace, showDriving, showVehicleCheck, showPause]) showFacts();

  const { tourStateChangedEvent, geofenceStateChangedEvent, vehicleCheckDoneChangedEvent } = model;
  // `add` and `remove` are passed detached from their event, so they must work without `this`.
  subscribe(baseVm, tourStateChangedEvent.add, tourStateChangedEvent.remove, showTour);
  subscribe(baseVm, geofenceStateChangedEvent.add, geofenceStateChangedEvent.remove, showPlace);
  // Either event rereads both driving states.
  for (const event of [model.drivingStateChangedEvent, model.drivingStateChangedD8Event])
    subscribe(baseVm, event.add, event.remove, showDriving);
  subscribe(baseVm, vehicleCheckDoneChangedEvent.add, vehicleCheckDoneChangedEvent.remove, showVehicleCheck);
  // This event has no add and remove pair; what the call returns must be kept here so that the
  // subscription can end with the others.
  baseVm.subscriptions.push(model.onActiveDriverPauseChanged(showPause));
}
