import type { Platform } from '../../platform/plugins';
import { Container } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Battery } from './battery';
import { ControlChannel } from './controlChannel';
import { Device } from './device';
import { File } from './file';
import { Location } from './location';
import { Mdm } from './mdm';
import { Network } from './network';
import { Scanner } from './scanner';
import { WiFi } from './wifi';

/** Hands the plugins to their services. Completes when those have read what the rest of the start needs. */
export async function startDeviceServices(platform: Platform): Promise<void> {
  const device = Container.get(Device);
  await device.initialize(platform.app, platform.device);
  await Container.get(Mdm).initialize(platform._mdm);
  await device.waitForDeviceIds();
  Container.get(Network).initialize(platform.network).catch(ignoreError);
  Container.get(ControlChannel).initialize(platform.controlChannel);
  await Promise.all([
    Container.get(File).initialize(platform.file),
    Container.get(WiFi).initialize(platform.network),
    Container.get(Scanner).initialize(platform.scanner),
    Container.get(Location).initialize(platform.location),
    Container.get(Battery).initialize(platform.battery),
  ]);
}
