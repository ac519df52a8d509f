import { Container, Inject, Service } from '../../core/dependencyInjection';
import { WebServiceError } from '../../core/errors';
import { ignoreError } from '../../core/ignoreError';
import { elapsedTime } from '../../core/time';
import { whileBusy } from '../../core/whileBusy';
import type { GeoPosition } from '../data/geoPosition';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import { Repository } from '../repository/repository';
import { FailedCalls } from '../sending/failedCalls';
import { OnlineTasks } from '../sending/onlineTasks';
import { failsForAll } from '../sending/requestFailure';
import { WebService } from '../webservice/webservice';
import { WorkTransmission } from './workTransmission';

/**
 * A refused track is given up after this many milliseconds. Until then, the back-end may only have a temporary problem.
 */
const REFUSAL_TIMEOUT = 60 * 60_000;

/** Sends the recorded tracks of the vehicle to the back-end. */
@Service()
export class Track {
  @Inject(() => WorkTransmission) private readonly workTransmission!: WorkTransmission;
  @Inject(() => Repository) private readonly repository!: Repository;
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => OnlineTasks) private readonly onlineTasks!: OnlineTasks;
  @Inject(() => FailedCalls) private readonly failedCalls!: FailedCalls;

  private geoTrackTransmissionPromise?: Promise<void>;
  /** When the back-end first refused each track, by `elapsedTime`. The keys are the row ids of the first positions. */
  private readonly refusedTracks = new Map<number, number>();

  constructor() {
    Container.fillInjectionsOf(this);
    this.workTransmission.workQueuedEvent.add(() => this.transmitGeoTrack().catch(ignoreError));
  }

  /**
   * Sends the stored tracks. While they are being sent, further calls return the same promise. Positions that are
   * recorded meanwhile are sent by the next call after that.
   */
  transmitGeoTrack(): Promise<void> {
    if (!this.geoTrackTransmissionPromise) {
      const free = () => {
        this.geoTrackTransmissionPromise = undefined;
      };
      this.geoTrackTransmissionPromise = whileBusy(false, () => this.sendTracks());
      this.geoTrackTransmissionPromise.then(free, free);
    }
    return this.geoTrackTransmissionPromise;
  }

  private async sendTracks(): Promise<void> {
    const tracks = await this.repository.loadGeoTrackByRegistration();
    if (tracks.length === 0) return;
    const send = async () => {
      const failures: unknown[] = [];
      // Each track belongs to another registration. If one is refused, as after a mistyped vehicle number, others may
      // be accepted.
      for (const { track, registration } of tracks)
        try {
          await this.webService.setGeoTrack(track, registration);
          await this.repository.deleteGeoTrack(track);
        } catch (error) {
          if (failsForAll(error)) throw error;
          if (!(await this.giveUpTrack(track, error))) failures.push(error);
        }
      if (failures.length > 0) throw failures[0];
    };
    await this.onlineTasks.tryUntilDone(OnlineTaskCategory.CATEGORY_GEOTRACK, undefined, send, {
      replace: true,
    });
  }

  /** Saves a track as a failed call if it has been refused for long enough. Returns whether it was saved. */
  private async giveUpTrack(track: readonly GeoPosition[], error: unknown): Promise<boolean> {
    if (!(error instanceof WebServiceError)) return false;
    const { dbId } = track[0]!;
    const firstTime = this.refusedTracks.get(dbId) ?? elapsedTime();
    this.refusedTracks.set(dbId, firstTime);
    if (elapsedTime() - firstTime < REFUSAL_TIMEOUT) return false;
    const { serviceName, methodName } = error.request;
    const deletion = this.repository.deleteGeoTrackSql(track);
    await this.failedCalls.saveFailedWebserviceCall(serviceName, methodName, error.params, deletion);
    this.refusedTracks.delete(dbId);
    return true;
  }
}
