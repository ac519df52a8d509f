/*
 * Loads the grades of one driver and vehicle for a period that ends now, and derives a list and
 * the lowest grade from them. requestData fills data, and the computed values follow from data and
 * gradesToShow, so they update without a further call. Before the first answer, the list is empty
 * and the lowest grade is null.
 */
import { observable, observableArray, pureComputed } from 'knockout';
import { moment } from '../core/date';
import { Container, Inject } from '../core/dependencyInjection';
import type { DrivingStyle } from '../model/data/drivingStyle';
import { Model } from '../model/model';

type GradeName = Exclude<keyof DrivingStyle['grades'], 'total'>;

interface DrivingStyleParent {
  readonly registration: { vehicleNo(): string; driverId(): string };
}

/** Shows grades for how the driver has driven in the last days. */
export class DrivingStyleVm {
  @Inject(() => Model) private readonly model!: Model;

  readonly data = observable<DrivingStyle | null>(null);
  readonly requestPeriodDays = observable(7);
  /** The grade that the driver looks at. */
  readonly activeGrade = observable<unknown>(null);
  readonly gradesToShow = observableArray<GradeName>([
    'rollDistance',
    'brakeDistance',
    'cruiseControlDistance',
    'maxSpeedDistance',
    'acceleratedPedalCycles',
    'speedCycles',
    'stops',
    'stopFuelConsumptions',
    'engineSpeedSpeedClass',
    'brakeProfile',
  ]);
  readonly grades = pureComputed(() => {
    const grades = this.data()?.grades;
    return grades ? this.gradesToShow().map((name) => ({ name, value: grades[name] })) : [];
  });
  /** The lowest grade, or the first one if several are equal. */
  readonly lowestGrade = pureComputed(() => {
    // Grades of 7, 4 and 4 have the minimum 4, and indexOf finds it at index 1. With an empty
    // list, Math.min returns Infinity and indexOf returns -1, so the lookup ends in null.
    const values = this.grades().map(({ value }) => value);
    return this.grades()[values.indexOf(Math.min(...values))] ?? null;
  });

  constructor(readonly baseVm: DrivingStyleParent) {
    Container.fillInjectionsOf(this);
  }

  /** Requests the grades. Resolves when the back-end has answered. */
  async requestData(): Promise<void> {
    const { vehicleNo, driverId } = this.baseVm.registration;
    const to = moment();
    // subtract changes the moment that it is called on, so without the clone both ends of the
    // period would be the same.
    const period = { from: to.clone().subtract(this.requestPeriodDays(), 'days'), to };
    this.data(await this.model.requestDrivingStyle(vehicleNo(), driverId(), period));
  }

  /**
   * Both limits belong to the better colour: 8 is green, 7.9 and 5 are orange, and 4.9 is red.
   */
  getGradeColor(grade: number): string {
    if (grade >= 8) return 'mox-green-bg';
    return grade >= 5 ? 'mox-orange-bg' : 'mox-white mox-red-bg';
  }

  destroy(): void {}
}
