import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { type LongTimer, startLongInterval } from '../../core/longTimer';
import { MdSettings } from '../../masterData/mdSettings';
import { logModel } from '../modelLog';
import { OnlineTasks } from '../sending/onlineTasks';
import { WebserviceQueue } from '../sending/webserviceQueue';
import { WorkTransmission } from './workTransmission';

/** Sends waiting data when the device comes online, at regular intervals, and on request. */
@Service()
export class Transmission {
  @Inject(() => OnlineTasks) private readonly onlineTasks!: OnlineTasks;
  @Inject(() => WorkTransmission) private readonly workTransmission!: WorkTransmission;
  @Inject(() => WebserviceQueue) private readonly webserviceQueue!: WebserviceQueue;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;

  private dataTransmissionTimer?: LongTimer;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /**
   * Sends the online tasks, the driver's work and the queue. If the online tasks fail, the rest is still sent, and the
   * other way round.
   */
  async triggerTransmission(): Promise<void> {
    const requests = this.onlineTasks.run();
    requests.catch(() => undefined);
    await this.triggerDataTransmission();
    await requests;
  }

  /**
   * Puts the driver's finished work on tours into the queue, and sends the queue. If the first fails, the queue is still
   * sent, and the promise rejects afterwards.
   */
  async triggerDataTransmission(sync = false): Promise<void> {
    const processings = this.workTransmission.enqueue(sync);
    await processings.catch(() => undefined);
    await this.webserviceQueue.run();
    await processings;
  }

  onNetworkChange(online: boolean): void {
    const wasOnline = this.onlineTasks.lastOnlineState;
    this.onlineTasks.lastOnlineState = online;
    if (online === wasOnline) return;
    logModel('onNetworkChange', online ? 'now online' : 'now offline', 'communication');
    if (online) this.triggerTransmission().catch(ignoreError);
  }

  startDataTransmissionTimer(): void {
    this.dataTransmissionTimer?.cancel();
    this.dataTransmissionTimer = undefined;
    const minutes = this.mdSettings.getSettings('core.dataTransmission.triggerPeriod');
    if (!(minutes > 0)) return;
    this.dataTransmissionTimer = startLongInterval(() => {
      logModel('Interval', `DataTransmissionTimer (${minutes} min)`, 'communication');
      this.triggerTransmission().catch(ignoreError);
    }, minutes * 60_000);
  }
}
