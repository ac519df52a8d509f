/*
 * Asks the back-end to activate the device in the processing that is currently open. The stored
 * parameters are only an empty frame: execute looks up the identifier when it runs, so a value
 * saved after the task was created is still used.
 */
import { Inject } from '../../../core/dependencyInjection';
import { Reporting, ReportingLevel } from '../../../device/reporting';
import { QueueValues } from '../../sending/queueValues';
import { api } from '../api';
import { RequestTask, type StoredRequest, TaskType } from './wsqTask';

/** Activates the device in the processing that is open at the back-end. */
export class ActivateDeviceTask extends RequestTask {
  @Inject(() => Reporting) private readonly reporting!: Reporting;
  @Inject(() => QueueValues) private readonly values!: QueueValues;

  constructor(parameters: { params: StoredRequest }, uniqueRequestId?: string) {
    super(TaskType.ActivateDevice, parameters, uniqueRequestId);
  }

  static create(): ActivateDeviceTask {
    return new ActivateDeviceTask({ params: { Reqdata: { ActivateParameter: [] }, RequestBasisData: {} } });
  }

  /**
   * Without an identifier nothing is sent. The problem is reported as critical and the method ends
   * normally, so the caller gets no error.
   */
  async execute(): Promise<void> {
    const UniqueIdentifier = this.values.getData('uniqueIdentifier');
    if (UniqueIdentifier)
      await this.send(api.OrderManagementProcessing.ActivateDevice, {
        Reqdata: { ActivateParameter: [{ UniqueIdentifier }] },
      });
    else this.reportNoProcessing();
  }

  /**
   * Sends nothing in training mode and leaves the stored values alone.
   */
  override async executeTrainingMode(): Promise<void> {}

  private reportNoProcessing(): void {
    this.reporting.report(
      ReportingLevel.CRITICAL,
      'communication',
      'model/webservice/task/wsqTaskActivateDevice',
      'execute',
      'There is no active server processing!',
    );
  }
}
