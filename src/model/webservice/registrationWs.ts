import { Container, Inject, Service } from '../../core/dependencyInjection';
import { api } from './api';
import { WebServiceClient } from './client';

/** What the back-end keeps of the device itself. */
@Service()
export class RegistrationWs {
  @Inject(() => WebServiceClient) private readonly client!: WebServiceClient;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** Reports the data lock, in spite of it. */
  async setDeviceLocked(
    uniqueDeviceNo: string,
    deviceNo: string,
    deviceType: string,
    lock: boolean,
  ): Promise<void> {
    const Device = { No: deviceNo, UniqueNo: uniqueDeviceNo, Type: deviceType };
    await this.client.request(
      api.Registration.SetDeviceLocked,
      { Reqdata: { Device, Lock: lock } },
      { force: true },
    );
  }
}
