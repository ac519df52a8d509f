/*
 * Holds the tour state and some related values in memory, and writes several of them through to
 * storage. The text callbacks set in the constructor keep the text-backed values up to date, while
 * the state comes from the repository. It is null until a read or a setter gives it a value, and
 * the initial state of the settings is applied only in that case, so the read has to come first.
 */
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { Signal } from '../../core/signal';
import { MdSettings } from '../../masterData/mdSettings';
import { logModel } from '../modelLog';
import { Repository } from '../repository/repository';
import { StoredTexts } from '../storedTexts';

/** The state of the tour, and other values that belong to it. */
@Service()
export class TourState {
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => StoredTexts) private readonly texts!: StoredTexts;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;

  readonly tourStateChangedEvent = new Signal<[state: number]>();
  private state: number | null = null;
  private lastState = 0;
  private contextNo = '';
  private locationId = '';
  private lineCode = '';
  private gate: object = {};

  constructor() {
    Container.fillInjectionsOf(this);
    this.texts.subscribe('lastTourState', (text = '') => {
      // A missing text or one without a leading number gives NaN, which becomes 0, while '12'
      // gives 12.
      this.lastState = Number.parseInt(text, 10) || 0;
    });
    this.texts.subscribe('tourContextNo', (text = '') => {
      this.contextNo = text;
    });
    this.texts.subscribe('currentLocationIdFromInput', (text = '') => {
      this.locationId = text;
    });
    this.texts.subscribe('lineCode', (text = '') => {
      this.lineCode = text;
    });
  }

  async readTourState(): Promise<void> {
    this.state = await this.repository.loadTourState();
  }

  /** Reads the real state again after training mode. */
  async reloadAfterTraining(): Promise<void> {
    await this.readTourState();
    // If this sets an initial state, listeners are called here and once more by the line below.
    this.setInitialTourState();
    this.tourStateChangedEvent.dispatch(this.getTourState());
  }

  /** Sets the initial state of the settings, if the tour has no state yet. */
  setInitialTourState(): void {
    const { initialTourState } = this.mdSettings.getGroup('core.groupage');
    // A state of 0 counts as a state and is kept. The write is not awaited, but memory is changed
    // when this returns, because `setTourState` runs up to its write without a pause.
    if (this.state === null && initialTourState) this.setTourState(initialTourState).catch(ignoreError);
  }

  getTourState(): number {
    return this.state ?? 0;
  }

  async setTourState(state: number): Promise<void> {
    logModel('setTourState', `Tour state set to ${state}`, 'groupage');
    this.state = state;
    this.tourStateChangedEvent.dispatch(state);
    await this.repository.saveTourState(state);
  }

  getLastTourState(): number {
    return this.lastState;
  }

  async setLastTourState(state: number): Promise<void> {
    this.lastState = state;
    await this.texts.save('lastTourState', String(state));
  }

  getTourContextNo(): string {
    return this.contextNo;
  }

  async setTourContextNo(no: string): Promise<void> {
    this.contextNo = no;
    await this.texts.save('tourContextNo', no);
  }

  getCurrentLocationId(): string {
    return this.locationId;
  }

  setCurrentLocationId(id: string): void {
    // Changes memory only and leaves the stored text as it is.
    this.locationId = id;
  }

  getLineCode(): string {
    return this.lineCode;
  }

  setLineCode(code: string): void {
    this.lineCode = code;
  }

  getGateObject(): object {
    return this.gate;
  }

  setGateObject(gate: object): void {
    this.gate = gate;
  }
}
