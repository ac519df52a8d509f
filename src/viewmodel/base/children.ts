import { ActivityVm } from '../activityVm';
import { BatteryVm } from '../batteryVm';
import { CheckListVm } from '../checkListVm';
import { DeviceVm } from '../deviceVm';
import { DriveTimeVm } from '../driveTimeVm';
import { DrivingStyleVm } from '../drivingStyleVm';
import { FuelingVm } from '../fuelingVm';
import { GeoLocationVm } from '../geoLocationVm';
import { GroupageVm } from '../groupageVm';
import { HardwareCheckVm } from '../hardwareCheckVm';
import { ImageVm } from '../imageVm';
import { LoadingEquipmentVm } from '../loadingEquipmentVm';
import { LoadingUnitVm } from '../loadingUnitVm';
import { MessengerVm } from '../messengerVm';
import { MiscItemVm } from '../miscItemVm';
import { NetworkVm } from '../networkVm';
import { NotificationVm } from '../notificationVm';
import { PackingVm } from '../packingVm';
import { PaymentVm } from '../paymentVm';
import { PeripheryVm } from '../peripheryVm';
import { RegistrationVm } from '../registrationVm';
import { SignatureVm } from '../signatureVm';
import { SoftwareVm } from '../softwareVm';
import { TachoArchiveLogVm } from '../tachoArchiveLogVm';
import { VehicleCheckVm } from '../vehicleCheckVm';

type ChildClass = new (baseVm: never) => object;

/**
 * The children of a module's view model: each is a view model for one area. An area that the app does not have is
 * undefined.
 *
 * A child is created when it is first read, or with the module (see `childLifecycle.ts`). Its constructor can use the
 * children above it in this list. They are destroyed in this order.
 */
export const childClasses = {
  groupage: GroupageVm,
  packing: PackingVm,
  payment: PaymentVm,
  messenger: MessengerVm,
  driveTime: DriveTimeVm,
  geoLocation: GeoLocationVm,
  device: DeviceVm,
  battery: BatteryVm,
  software: SoftwareVm,
  periphery: PeripheryVm,
  network: NetworkVm,
  registration: RegistrationVm,
  loadingUnit: LoadingUnitVm,
  miscItem: MiscItemVm,
  checkList: CheckListVm,
  vehicleCheck: VehicleCheckVm,
  fueling: FuelingVm,
  image: ImageVm,
  activity: ActivityVm,
  tachoArchiveLog: TachoArchiveLogVm,
  notification: NotificationVm,
  loadingEquipment: LoadingEquipmentVm,
  hardwareCheck: HardwareCheckVm,
  drivingStyle: DrivingStyleVm,
  signature: SignatureVm,
} satisfies Record<string, ChildClass | undefined>;

type ChildClasses = typeof childClasses;

export type Children = {
  readonly [Name in keyof ChildClasses]: ChildClasses[Name] extends ChildClass
    ? InstanceType<ChildClasses[Name]>
    : undefined;
};

export const childNames = Object.keys(childClasses) as (keyof Children)[];
