/*
 * Turns what the driver has typed about a refuelling into one vehicle status with the value FUEL
 * and hands it to the model. The typed texts become numbers and bill positions, while consumption
 * and position come from the injected modules at the time of the call. Nothing is kept between
 * calls, so each call has to bring the complete form.
 */
import { moment } from '../core/date';
import { Container, Inject } from '../core/dependencyInjection';
import { readDecimal, readMeter } from '../core/numbers';
import { TruckInfoModule } from '../model/box/truckInfoModule';
import { type BillPosition, Fueling } from '../model/data/fueling';
import type { KeyValuePairs } from '../model/data/keyValuePairs';
import { Model } from '../model/model';
import { GeoModule } from '../model/positions/geoModule';
import type { VehicleStatus } from '../model/webservice/requests/vehicleStatus';

/** Another item that was bought. */
interface BoughtItem {
  /**
   * These functions are taken out of their item and called without it, so they must not rely on
   * "this". Knockout observables meet that condition.
   */
  itemName(): string;
  itemQuantity(): string;
  itemCost(): string;
}

type Typed = string | number | null | undefined;

/** Reports refuelling, with amounts and prices. */
export class FuelingVm {
  @Inject(() => GeoModule) private readonly geoModule!: GeoModule;
  @Inject(() => Model) private readonly model!: Model;
  @Inject(() => TruckInfoModule) private readonly truckInfoModule!: TruckInfoModule;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /**
   * Reports a refuelling. Resolves when it is stored. Amounts are texts, as the driver has typed them.
   *
   * @param refuelingType "full" if the tank was filled completely
   * @param mileage if none was typed, the mileage from the vehicle's box is used
   */
  saveFuelingInfo(
    costValue: Typed,
    typeOfFuel: string,
    currency: string,
    quantity: Typed,
    receiptNo: string,
    refuelingType?: string,
    fillingStation = '',
    oilQuantity?: Typed,
    oilCost?: Typed,
    adBlueQuantity?: Typed,
    adBlueCost?: Typed,
    mileage?: Typed,
    items?: readonly BoughtItem[] | null,
    process?: VehicleStatus['process'],
    keyValuePairs?: KeyValuePairs | null,
  ): Promise<void> {
    // All positions get the same currency, because the form has only one.
    const bill = (type: string, amount: Typed, cost: Typed): BillPosition => ({
      typeOfFuel: type,
      costValue: readDecimal(cost),
      costCurrency: currency,
      quantity: readDecimal(amount),
    });
    // These two are reported only if a quantity or a cost was read; 0 and NaN count as none. Oil
    // with a quantity of 2 and no cost therefore stays. The main fuel is not filtered and remains
    // first, even without amounts.
    const besides = [bill('OIL', oilQuantity, oilCost), bill('ADBLUE', adBlueQuantity, adBlueCost)];
    const fueling = Object.assign(new Fueling(), {
      fillingStation,
      receiptNo,
      billPosition: [
        { ...bill(typeOfFuel, quantity, costValue), fullRefueling: refuelingType === 'full' },
        ...besides.filter((position) => position.quantity || position.costValue),
      ],
      itemList: (items ?? [])
        .filter(({ itemName }) => itemName())
        .map(({ itemName, itemQuantity, itemCost }) => ({
          name: itemName(),
          quantity: readDecimal(itemQuantity()),
          costs: { value: readDecimal(itemCost()), currency },
        })),
    });
    const { truckInfoModule } = this;
    // Only NaN leads to the mileage of the vehicle's box, so a mileage that is read as 0 is
    // reported as 0.
    const typedMileage = readMeter(mileage);
    return this.model.reportVehicle({
      value: 'FUEL',
      datetime: moment(),
      fueling,
      mileage: Number.isNaN(typedMileage) ? truckInfoModule.currentMileage() : typedMileage,
      fuelConsumption: truckInfoModule.currentFuelConsumption(),
      gasConsumption: truckInfoModule.currentGasConsumption(),
      geoPos: this.geoModule.currentPosition(false, true),
      process,
      keyValuePairs,
    });
  }

  destroy(): void {}
}
