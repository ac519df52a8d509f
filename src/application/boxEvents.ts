import { parseDateTime } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { Router } from '../core/router';
import { Bluetooth } from '../device/bluetooth';
import { MdSettings } from '../masterData/mdSettings';
import { TruckInfoModule } from '../model/box/truckInfoModule';
import type { Driver } from '../model/data/driver';
import { DriveTime } from '../model/driveTime/driveTime';
import { Registration } from '../model/registration/registration';
import { RegistrationType } from '../model/utils/appConstants';
import { logSupportAnswer, toJsonText } from './supportLog';

const { DRAVIK, DRAVIK_GPS, MANUALLY } = RegistrationType;

interface PushedPerson {
  CardNo?: string;
}

/** The data of a vehicle whose box is not connected with this device, as the back-end pushes them. */
export interface PushedVehicleData {
  Workingstate?: string;
  ChangeTime?: string;
  TelematicTime?: string;
  Vehicle?: { IdentificationNo?: string; Mileage?: number; TotalFuelUsed?: number; TotalGasUsed?: number };
  Driver?: PushedPerson | null;
  CoDriver?: PushedPerson | null;
}

export interface PushedCardChange {
  ActivityStatus?: string;
  Driver?: PushedPerson | null;
  CoDriver?: PushedPerson | null;
}

/**
 * Whether the card in the box changes who is registered. If the box has no card, a person who was registered manually
 * stays. A person who was registered by the office or from a list always stays.
 */
function changesRegistration(person: Driver, cardNo: string): boolean {
  const { registrationType, driverCardNo, driverNo } = person;
  const isOpen =
    ([DRAVIK, DRAVIK_GPS, ''] as string[]).includes(registrationType) ||
    (registrationType === MANUALLY && cardNo !== '');
  return isOpen && (driverCardNo !== cardNo || (!cardNo && !!driverNo));
}

/**
 * Offers to register the persons whose cards have changed. A card is undefined if it has not changed, and empty if it
 * was removed.
 */
function onCardChange(cardNo: string | undefined, coCardNo: string | undefined, registrationType: string) {
  const registration = Container.get(Registration);
  const router = Container.get(Router);
  if (cardNo !== undefined && changesRegistration(registration.getDriver(), cardNo))
    router.routeTo('registerDravikDriver', { driverCardNo: cardNo, driver: true, registrationType });
  if (coCardNo !== undefined && changesRegistration(registration.getCoDriver(), coCardNo))
    router.routeTo('registerDravikDriver', { coDriverCardNo: coCardNo, coDriver: true, registrationType });
}

export function onPushedCardChange({ ActivityStatus, Driver, CoDriver }: PushedCardChange): void {
  const cards: Partial<Record<string, [card?: string, coCard?: string]>> = {
    DRVOP: [Driver?.CardNo ?? ''],
    DRVCL: [''],
    CODOP: [undefined, CoDriver?.CardNo ?? ''],
    CODCL: [undefined, ''],
  };
  const changed = cards[ActivityStatus ?? ''];
  if (changed) onCardChange(changed[0], changed[1], DRAVIK_GPS);
}

export function onPushedVehicleData(data: PushedVehicleData): void {
  const { Workingstate, ChangeTime, TelematicTime, Vehicle, Driver, CoDriver } = data;
  if (!Workingstate || !ChangeTime) {
    logSupportAnswer('invalidD8Data', { d8Data: toJsonText(data) });
    return;
  }
  Container.get(DriveTime).onNewD8Data(Workingstate, ChangeTime, Driver?.CardNo ?? '');
  Container.get(TruckInfoModule).applyRecord({
    tachoTime: TelematicTime ? parseDateTime(TelematicTime).unix() : null,
    workingState: Number(Workingstate === 'DRIVING'),
    workingStateTime: parseDateTime(ChangeTime).unix(),
    driver: Driver?.CardNo ?? '',
    coDriver: CoDriver?.CardNo ?? '',
    mileage: Vehicle?.Mileage ?? 0,
    fuelConsumption: Vehicle?.TotalFuelUsed ?? 0,
    gasConsumption: Vehicle?.TotalGasUsed ?? 0,
    vin: Vehicle?.IdentificationNo ?? '',
    sourceType: DRAVIK_GPS,
  });
}

const eventValues = [
  'type',
  'source',
  'period',
  'timestamp',
  'duration',
  'driverCardNumber',
  'eventIdTimestamp',
  'eventIdCounter',
  'value1',
  'value2',
  'value3',
];

/** Opens a screen when the box reports another vehicle, another driver card or an event. */
export function followBox(): void {
  const bluetooth = Container.get(Bluetooth);
  const router = Container.get(Router);
  const last: { vin?: string; cardNo?: string; coCardNo?: string } = {};

  bluetooth.addTruckDataAvailableListener((vin, vrn) => {
    if (!vin || vin === last.vin) return;
    last.vin = vin;
    router.routeTo('registerDravikVehicle', { vin, vrn });
  });

  /** Returns the card if it differs from the last one, otherwise undefined. */
  const takeCard = (name: 'cardNo' | 'coCardNo', cardNo: string): string | undefined => {
    if (cardNo === last[name]) return undefined;
    last[name] = cardNo;
    return cardNo;
  };
  bluetooth.addEisChannelDataListener((...record) => {
    if (!Container.get(MdSettings).getSettings('registerDravikDriver.enable')) return;
    onCardChange(takeCard('cardNo', record[4]), takeCard('coCardNo', record[7]), DRAVIK);
  });

  const shown = new Set<string>();
  bluetooth.addEisEventDataListener((...record) => {
    const params: Record<string, unknown> = {};
    for (const [index, name] of eventValues.entries()) params[name] = record[index];
    const key = `${params.eventIdTimestamp}${params.eventIdCounter}`;
    if (shown.has(key)) return;
    shown.add(key);
    router.routeTo('notification', params);
  });
}
