import { Container, Inject, Service } from '../../core/dependencyInjection';
import { Signal } from '../../core/signal';
import { whileBusy } from '../../core/whileBusy';
import { Repository } from '../repository/repository';

/** Stores which Bluetooth device of each type the app connects with. */
@Service()
export class BluetoothDevices {
  @Inject(() => Repository) private readonly repository!: Repository;

  readonly bluetoothChangedEvent = new Signal();

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** @param sync whether the driver has to wait until the data are read */
  getBluetoothDeviceData(type: string, sync = true): Promise<{ deviceAddress: string; deviceName: string }> {
    return whileBusy(sync, () => this.repository.loadBluetoothDeviceData(type));
  }

  /** @param sync whether the driver has to wait until the data are stored */
  async setBluetoothDeviceData(address: string, name: string, type: string, sync = true): Promise<void> {
    try {
      await whileBusy(sync, () => this.repository.saveBluetoothDeviceData(address, name, type));
    } finally {
      this.bluetoothChangedEvent.dispatch();
    }
  }
}
