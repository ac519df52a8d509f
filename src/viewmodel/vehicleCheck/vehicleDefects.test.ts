/**
 * Plates are corrected, lorries and trailers change, and the app is killed at any moment. The defects must stay with
 * their vehicle, and the driver signs again only for other vehicles.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { Container } from '../../core/dependencyInjection';
import { createRandom, listSeeds } from '../../core/testing/random';
import { MdStatusVehicleCheck } from '../../masterData/mdStatusVehicleCheck';
import { Vehicle } from '../../model/data/vehicle';
import { startCheck, statusesOf, tap, touch } from './testing/startCheck';

beforeAll(() => Container.get(MdStatusVehicleCheck).initialize());

const types = ['truck', 'trailer'] as const;
const plates = { truck: ['V1', 'V2', 'V3'], trailer: ['', 'T1', 'T2'] };
const items = {
  truck: { ENFL: 'truck/engine/fuelLevel', ENCL: 'truck/engine/coolantLevel' },
  trailer: { BRL: 'trailer/brakes/leaks', BRAR: 'trailer/brakes/airReservoir' },
};
/** The code of the damage that the back-end reports for each vehicle. */
const reported: Record<string, string | undefined> = { V1: 'ENCL', T1: 'BRL' };
const DamageStatusReport = Object.fromEntries(
  Object.entries(reported).map(([plate, Value]) => [
    plate,
    [{ DateTime: '2027-03-04T05:06:07Z', Value: Value!, DamageStatus: 'ADDED' }],
  ]),
);

function startApp(stored: Record<string, string>) {
  const app = startCheck();
  Object.assign(app.model.stored, stored);
  vi.spyOn(app.model, 'getVehicleCheckDamageReport').mockResolvedValue({ DamageStatusReport });
  return app;
}

class Killed extends Error {}

class Day {
  private app = startApp({});
  /** The defects by the plate of their vehicle. The value is true if the driver has described the defect. */
  private readonly found: Record<string, Map<string, boolean>> = {};
  /** The vehicles that were entered last. The next ones are compared with them. */
  private last: Partial<Record<string, string>> = {};
  /** The same vehicles before the driver corrected a plate. */
  private before: Partial<Record<string, string>> = {};
  private distinctPairs = new Set<string>();
  private signedFor?: Record<string, string>;

  constructor(private readonly random: () => number) {}

  async play(steps: number): Promise<void> {
    await this.survive(() => this.enter());
    for (let step = 0; step < steps; step++)
      await this.survive(() => {
        const choice = this.random();
        if (choice < 0.4) return this.enter();
        if (choice < 0.85) return this.mark();
        if (choice < 0.95) return this.sign();
        return this.end();
      });
  }

  /** Does some work. If the app is killed meanwhile, the driver starts it again and first enters the vehicles. */
  private async survive(work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      if (!(error instanceof Killed)) throw error;
      this.restart();
      await this.survive(() => this.enter());
    }
  }

  private async mayBeKilled(): Promise<void> {
    // Writes that have started are finished before the app can be killed.
    await new Promise((resolve) => setImmediate(resolve));
    if (this.random() < 0.05) throw new Killed();
  }

  private restart(): void {
    this.app = startApp(this.app.model.stored);
    this.distinctPairs = new Set();
    this.signedFor = undefined;
  }

  private pick<Element>(list: readonly Element[]): Element {
    return list[Math.floor(this.random() * list.length)]!;
  }

  private foundOn(plate: string): Map<string, boolean> {
    this.found[plate] ??= new Map();
    return this.found[plate];
  }

  private async enter(): Promise<void> {
    const { check, record, registration } = this.app;
    // A driver who has corrected the plate of a trailer does not continue without a trailer.
    const isCorrected = this.last.trailer !== this.before.trailer;
    const trailers = plates.trailer.filter((plate) => plate || !isCorrected);
    const entered = { truck: this.pick(plates.truck), trailer: this.pick(trailers) };
    check.keepVehicles();
    record.vehicle = Object.assign(new Vehicle(), { vehicleNo: entered.truck });
    record.trailer = Object.assign(new Vehicle(), { vehicleNo: entered.trailer });
    registration.trailerNo(entered.trailer);
    check.addOrRemoveVehicleType('trailer', !!entered.trailer);
    await this.mayBeKilled();
    await check.hasChangedVehicle();
    for (const type of types) {
      await this.answer(type, entered[type]);
      // The driver goes back and enters other vehicles.
      if (this.random() < 0.1) return this.enter();
    }
    expect(check.findChangedVehicle()).toBeUndefined();
    check.followVehicles();
    if (types.some((type) => this.signedFor?.[type] !== entered[type])) this.signedFor = undefined;
    expect(!!check.signature()).toBe(!!this.signedFor);
    this.moveDefects(entered);
    await this.mayBeKilled();
    await check.resumeUnfinished();
    await this.mayBeKilled();
    if (!check.isReported()) await check.getDamageReport();
    this.compare();
  }

  private async answer(vehicleType: string, to: string): Promise<void> {
    const { check } = this.app;
    const from = this.last[vehicleType];
    const pair = [from, to].sort().join();
    const found = this.foundOn(this.before[vehicleType] ?? '');
    if (!from || !to || from === to || this.distinctPairs.has(pair) || !found.size) return;
    expect(check.findChangedVehicle()).toEqual({ vehicleType, from, to });
    const isSame = this.random() < 0.5;
    check.settleChangedVehicle(isSame);
    if (isSame) {
      this.last[vehicleType] = to;
      if (this.signedFor?.[vehicleType]) this.signedFor[vehicleType] = to;
    } else this.distinctPairs.add(pair);
    await this.mayBeKilled();
  }

  /** Moves the defects to the corrected plates. */
  private moveDefects(entered: Record<string, string>): void {
    for (const type of types) {
      const [from, to] = [this.before[type], this.last[type]];
      if (from && to && from !== to) {
        for (const [code, isDescribed] of this.foundOn(from))
          this.foundOn(to).set(code, isDescribed || !!this.foundOn(to).get(code));
        this.foundOn(from).clear();
      }
      this.last[type] = entered[type] || to;
      this.before[type] = this.last[type];
    }
  }

  private checked() {
    const { vehicle, trailer } = this.app.record;
    return [
      { type: 'truck', plate: vehicle.vehicleNo },
      { type: 'trailer', plate: trailer.vehicleNo },
    ] as const;
  }

  /** Marks, describes or removes a defect. */
  private async mark(): Promise<void> {
    const { check } = this.app;
    const { type, plate } = this.pick(this.checked().filter(({ plate }) => plate));
    const [code, path] = this.pick(Object.entries(items[type]));
    const found = this.foundOn(plate);
    if (reported[plate] === code) return;
    if (found.has(code) && this.random() < 0.5) {
      check.getRemark(touch(check, path));
      await this.mayBeKilled();
      check.statusRemark(code);
      check.saveRemark();
      found.set(code, true);
    } else {
      tap(check, path);
      if (!found.delete(code)) found.set(code, false);
    }
    await this.mayBeKilled();
    this.compare();
  }

  /** Signs the check without sending it: the driver may still go back. */
  private async sign(): Promise<void> {
    this.app.check.signature('signed');
    this.signedFor = Object.fromEntries(this.checked().map(({ type, plate }) => [type, plate]));
  }

  /** Sends or cancels the check. */
  private async end(): Promise<void> {
    const { check } = this.app;
    await (this.random() < 0.5 ? check.saveData() : check.forgetUnfinished());
    for (const { type, plate } of this.checked()) {
      if (!plate) continue;
      this.foundOn(plate).clear();
      delete this.last[type];
      delete this.before[type];
    }
    throw new Killed();
  }

  private compare(): void {
    for (const { type, plate } of this.checked()) {
      const statuses = statusesOf(this.app.check, type);
      const expected = new Set([...this.foundOn(plate).keys(), reported[plate]].filter(Boolean));
      expect(statuses.map(({ value }) => value).sort(), `${type} ${plate}`).toEqual([...expected].sort());
      for (const { value, remark } of statuses)
        if (this.foundOn(plate).get(value)) expect(remark).toBe(value);
    }
  }
}

test.each(listSeeds(25))('defects stay with their vehicle on random day %i', async (seed) => {
  await new Day(createRandom(seed)).play(60);
});
