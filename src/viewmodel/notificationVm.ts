import { type DateTime, moment } from '../core/date';
import { Container, Inject } from '../core/dependencyInjection';
import { TruckInfoModule } from '../model/box/truckInfoModule';
import { Model } from '../model/model';
import { GeoModule } from '../model/positions/geoModule';

/** An event that the box of the vehicle reports. */
interface VehicleEvent {
  /** The type as a number; 0 is speeding. */
  type?: number | null;
  value2: number;
  /** The box reports Unix seconds. */
  eventIdTimestamp: number | DateTime;
  eventIdCounter: number;
}

type Events = readonly (VehicleEvent | null | undefined)[];

/** The kinds of events, in the order of their types. Each has its name at the back-end, and the values in its text. */
const kinds: readonly { status: string; readValues?(value2: number): object }[] = [
  { status: 'SPEED', readValues: (value2) => ({ speed: value2 / 1000 }) },
  { status: 'ENGSP', readValues: (value2) => ({ engineSpeed: value2 }) },
  { status: 'ENGTE', readValues: (value2) => ({ temperature: value2 - 80 }) },
  { status: 'FUELO' },
  { status: 'FUEFI' },
  { status: 'ENGID' },
  { status: 'BRAKE' },
  { status: 'ACCEL' },
  { status: 'CLUTC' },
  { status: 'VHCSE' },
];

const withType = (events: Events) =>
  events.filter((event): event is VehicleEvent & { type: number } => event?.type != null);

interface NotificationParent {
  i18nTranslate(key: string, values?: Record<string, unknown>): string;
}

/** Shows events of the vehicle to the driver, and reports them to the back-end. */
export class NotificationVm {
  @Inject(() => GeoModule) private readonly geoModule!: GeoModule;
  @Inject(() => Model) private readonly model!: Model;
  @Inject(() => TruckInfoModule) private readonly truckInfoModule!: TruckInfoModule;

  constructor(readonly baseVm: NotificationParent) {
    Container.fillInjectionsOf(this);
  }

  /** Returns markup with a line for each event. */
  generateText(events: Events): string {
    const toText = ({ type, value2 }: VehicleEvent & { type: number }) =>
      this.baseVm.i18nTranslate(`notification.text.${type}`, { ...kinds[type]?.readValues?.(value2) });
    return withType(events).map(toText).join('<br>');
  }

  /** Reports events to the back-end. Resolves when all of them are stored. */
  async generateVehicleStatus(events: Events): Promise<void> {
    const { truckInfoModule } = this;
    const values = {
      datetime: moment(),
      mileage: truckInfoModule.currentMileage(),
      fuelConsumption: truckInfoModule.currentFuelConsumption(),
      gasConsumption: truckInfoModule.currentGasConsumption(),
      geoPos: this.geoModule.currentPosition(),
    };
    const known = withType(events).filter(({ type }) => kinds[type]);
    await Promise.all(
      known.map((event) =>
        this.model.reportVehicle({
          ...values,
          value: kinds[event.type]!.status,
          confirmationId: this.getConfirmationId(event),
        }),
      ),
    );
  }

  destroy(): void {}

  private getConfirmationId({ eventIdTimestamp: time, eventIdCounter }: VehicleEvent): string {
    const id = typeof time === 'number' ? moment.unix(time) : moment(time);
    const counter = String(eventIdCounter).padStart(3, '0');
    return `${id.toISOString()}.${counter}/${this.truckInfoModule.getVin()}`;
  }
}
