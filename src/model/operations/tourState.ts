/*
 * Keeps the state of the tour and a few values around it in fields of the model, and asks the app
 * stack about running workflows. The tour state, the last tour state and the context number are
 * also stored; location, line code and gate live in memory alone.
 */
import type { Module } from '../../core/module';
import type { Model } from '../model';

/** Where the tour stands, and which workflows run. */
export const tourState = {
  getActiveWorkflows(): string[] {
    return this.appStack.getActiveWorkflowList();
  },

  getModulesForWorkflow(name: string): Module[] {
    return this.appStack.getModulesForWorkflow(name);
  },

  isWorkflowActive(name: string): boolean {
    return this.getActiveWorkflows().includes(name);
  },

  getTourState(): number {
    // Before a state is set, it counts as 0.
    return this._tourState ?? 0;
  },

  async setTourState(state: number): Promise<void> {
    this._log('setTourState', `Tour state set to ${state}`, 'groupage');
    this._tourState = state;
    // Listeners that call getTourState find the new state, as the field is set first. They are
    // told before the write, so a failed write does not take the change back.
    this.tourStateChangedEvent.dispatch(state);
    await this._repository.saveTourState(state);
  },

  getLastTourState(): number {
    return this._savedTourState;
  },

  async setLastTourState(state: number): Promise<void> {
    this._savedTourState = state;
    await this.savePersistantData('lastTourState', String(state));
  },

  getTourContextNo(): string {
    return this._tourContextNo;
  },

  async setTourContextNo(no: string): Promise<void> {
    this._tourContextNo = no;
    await this.savePersistantData('tourContextNo', no);
  },

  getCurrentLocationId(): string {
    return this._currentLocationId;
  },

  setCurrentLocationId(id: string): void {
    this._currentLocationId = id;
  },

  getLineCode(): string {
    return this._lineCode;
  },

  setLineCode(code: string): void {
    this._lineCode = code;
  },

  getGateObject(): object {
    return this._gateObject;
  },

  setGateObject(gate: object): void {
    this._gateObject = gate;
  },
} satisfies ThisType<Model>;
