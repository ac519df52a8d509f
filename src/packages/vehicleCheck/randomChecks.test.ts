// @vitest-environment jsdom
/**
 * Drivers check several lorries, mistype plates, continue with reports of colleagues, and lose the network or the app.
 * Every entry must be sent with its own lorry, none may be lost, and the driver is never asked for it again.
 */
import { expect, test } from 'vitest';
import type { Operation } from '../../../backend/operation';
import { ignoreError } from '../../core/ignoreError';
import { createRandom, listSeeds } from '../../core/testing/random';
import { Image } from '../../model/data/image';
import { readUnfinished, UNFINISHED_CHECK } from '../../model/data/unfinishedCheck';
import { vehicleCheck as settings } from '../../settings/vehicleCheck';
import type { BaseVm } from '../../viewmodel/baseVm';
import { addDisplayState } from '../../viewmodel/image/slots';
import { statusesOf, tap, touch } from '../../viewmodel/vehicleCheck/testing/startCheck';
import { startChecks } from './testing/startChecks';

type Device = Awaited<ReturnType<typeof startChecks>>;

const lorries = ['L 1', 'L 2', 'L 3'];
const trailers = ['', 'T 1', 'T 2'];
const items: Record<string, Record<string, string>> = {
  truck: {
    ENFL: 'truck/engine/fuelLevel',
    ENCL: 'truck/engine/coolantLevel',
    'TAP FL': 'truck/tyres/airPressure/frontLeft',
    'TAP FR': 'truck/tyres/airPressure/frontRight',
  },
  trailer: { BRL: 'trailer/brakes/leaks', BRAR: 'trailer/brakes/airReservoir' },
};

interface Damage {
  state: string;
  remark: string;
  photos: string[];
}
type Damages = Map<string, Damage>;

/** A damage for which the device's check list has no item. */
const UNLISTED: [string, Damage] = ['UNLISTED', { state: 'ADDED', remark: '', photos: [] }];

/** Everything that the driver knows about a vehicle for which they have not signed yet. */
class Notes {
  readonly entered: Damages = new Map();
  /** Codes of the damages that the back-end has reported, and of those that the driver has removed from the check. */
  reportedCodes = new Set<string>();
  readonly takenBack = new Set<string>();
  /**
   * Damages that the test has added to the reports, or removed from them. None of them changes twice before the driver
   * signs.
   */
  readonly changed = new Set<string>();
}

/** The first digit of a mileage identifies the lorry: "L 2" has 200,000 or more. */
const isMileageOf = (lorry: string, mileage: unknown): boolean => String(mileage)[0] === lorry.at(-1);

const pairOf = (one: string, other: string): string => [one, other].sort().join();

const wait = () => new Promise((resolve) => setTimeout(resolve));

class Killed extends Error {}

class Day {
  readonly log: string[] = [];
  private app!: Awaited<ReturnType<Device['startApp']>>;
  private vm!: BaseVm;
  private page = '';
  private isOnline = true;

  /** The lorry and the trailer that the driver really has, and the plate that was typed. */
  private lorry = lorries[0]!;
  private trailer = '';
  private plate = this.lorry;

  private readonly notes: Record<string, Notes> = {};
  /** The mileages that the driver has typed or seen since the app started. */
  private mileages: Record<string, number | undefined> = {};
  /** The damages that the back-end knows from earlier checks. */
  private readonly reports: Record<string, Damages> = {};
  /** The vehicles whose damage report was added to the check. */
  private reported = new Set<string>();
  /**
   * Pairs of plates that the driver has confirmed to be different vehicles in this check, and the plate that was
   * entered last.
   */
  private distinctPairs = new Set<string>();
  private last = '';
  /** The plates of the vehicles that were in the check when the driver signed it. Empty if it is not signed. */
  private signature = '';
  private readonly signed: object[] = [];
  private count = 0;

  constructor(
    private readonly random: () => number,
    private readonly device: () => Device,
  ) {}

  async play(steps: number): Promise<void> {
    await this.restartIfKilled(() => this.start());
    for (let step = 0; step < steps; step++)
      await this.restartIfKilled(async () => {
        const choice = this.random();
        if (choice < 0.3) await this.enterAgain();
        else if (choice < 0.85) this.mark();
        else if (choice < 0.96) await this.sign();
        else await this.killApp();
      });
    this.app.setOnline(true);
    await this.vm.registration.triggerDataTransmission();
    const { vehicleChecks } = this.device().backend.state;
    await expect.poll(() => vehicleChecks.length).toBe(this.signed.length);
    expect((vehicleChecks as unknown as SentCheck[]).map(summarize)).toEqual(this.signed);
  }

  readonly report: Operation = ({ parameters }) => {
    const DamageStatusReport: Record<string, object[]> = {};
    for (const No of parameters.Reqdata.Nos)
      DamageStatusReport[No] = [...(this.reports[No] ?? []), UNLISTED].map(([name, damage]) => {
        const { state, remark, photos } = damage;
        const [Value, Code] = name.split(' ');
        const ReasonCodeList = Code ? [{ Code, DamageStatus: state }] : [];
        const ImageList = photos.map((ImageId) => ({ ImageId, Content: 'AAAA', ContentType: 'DAMAGE' }));
        const AddInfo = { Remark: remark, ReasonCodeList, ImageList };
        return { DateTime: '2026-12-01T05:06:07Z', Value, DamageStatus: state, AddInfo };
      });
    return { Result: { DamageStatusReport, LastVehicleCheck: {} } };
  };

  private chance(probability: number): boolean {
    return this.random() < probability;
  }

  private pick<Element>(list: readonly Element[]): Element {
    return list[Math.floor(this.random() * list.length)]!;
  }

  private notesOf(vehicle: string): Notes {
    this.notes[vehicle] ??= new Notes();
    return this.notes[vehicle];
  }

  private async restartIfKilled(work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      if (!(error instanceof Killed)) throw error;
      await this.restartIfKilled(() => this.start());
    }
  }

  private async killApp(): Promise<never> {
    this.log.push('killed');
    await this.app.kill();
    throw new Killed();
  }

  /** Changes the reports, as if colleagues had checked the vehicles and damages had been repaired. */
  private changeReports(): void {
    for (const [type, vehicles] of Object.entries({ truck: lorries, trailer: trailers.slice(1) }))
      for (const vehicle of vehicles) {
        this.reports[vehicle] ??= new Map();
        for (const code of Object.keys(items[type]!)) {
          const { changed } = this.notesOf(vehicle);
          if (changed.has(code) || this.chance(0.6)) continue;
          changed.add(code);
          const [remark, photos] = this.chance(0.3) ? [`${++this.count}`, [`p${++this.count}`]] : ['', []];
          if (!this.reports[vehicle].delete(code))
            this.reports[vehicle].set(code, { state: 'ADDED', remark, photos });
        }
      }
    this.reported = new Set();
  }

  private async start(): Promise<void> {
    await this.startApp();
    if (this.plate === this.lorry && this.chance(0.2)) {
      this.lorry = this.pick(lorries);
      this.plate = this.lorry;
      this.log.push(`the office registers ${this.lorry}`);
      await this.app.model.registration
        .setRegistration('WEB1', '', this.lorry, this.lorry)
        .catch(ignoreError);
    }
    await this.open();
  }

  private async startApp(): Promise<void> {
    this.app = await this.device().startApp();
    const { model } = this.app;
    model.getInitialMileage = () => Number(model.registration.getVehicle().vehicleRegNo[2]) * 100_000;
    this.isOnline = this.chance(0.75);
    this.app.setOnline(this.isOnline);
    this.mileages = {};
  }

  private async open(): Promise<void> {
    this.changeReports();
    this.distinctPairs = new Set();
    this.last = '';
    this.signature = '';
    this.vm = await this.app.open();
    const { registration, vehicleCheck } = this.vm;
    this.log.push(`${this.isOnline} ${registration.vehicleRegNo()} ${vehicleCheck.mileage()}`);
    await this.enter();
  }

  private async go(result: string): Promise<void> {
    const work = async () => {
      this.page = await this.app.step(result);
    };
    // The app is not killed while it stores a signed check, because the test has to know whether the check was stored.
    const calls =
      this.page === 'viewSignature' || this.chance(0.97) ? Number.POSITIVE_INFINITY : this.random() * 12;
    if (!(await this.app.survives(calls, work))) throw new Killed();
    this.log.push(`${result}: ${this.page}`);
  }

  private async enterAgain(): Promise<void> {
    if (!this.isOnline && this.chance(0.3)) {
      this.isOnline = true;
      this.app.setOnline(true);
    }
    await this.goTo('viewVehicleData', 'prev');
    this.noteMileage();
    await this.enter();
  }

  private async goTo(page: string, result: string): Promise<void> {
    while (this.page !== page) await this.go(result);
  }

  /** Notes the mileage that the page shows. Returns whether it belongs to the lorry. */
  private noteMileage(): boolean {
    const mileage = this.vm.vehicleCheck.mileage();
    const isSeen = isMileageOf(this.lorry, mileage);
    if (isSeen) this.mileages[this.lorry] = Number(mileage);
    return isSeen;
  }

  private typeMileage(): void {
    const mileage = Number(this.lorry.at(-1)) * 100_000 + ++this.count;
    this.vm.vehicleCheck.mileage(mileage);
    this.mileages[this.lorry] = mileage;
  }

  /** Goes from the page of the vehicle data to the check list. */
  private async enter(): Promise<void> {
    const { registration, vehicleCheck } = this.vm;
    const isWrong = this.plate === `${this.lorry}0`;
    // A driver who has mistyped the plate corrects it before entering another lorry.
    if (!isWrong && this.chance(0.4)) this.lorry = this.pick(lorries);
    const { entered, takenBack } = this.notesOf(this.lorry);
    const isNew = !this.last.startsWith(this.lorry) && !entered.size && !takenBack.size;
    const plate = (isWrong || isNew) && this.chance(0.3) ? `${this.lorry}0` : this.lorry;
    if (this.chance(0.3)) this.trailer = this.pick(trailers);
    registration.vehicleRegNo(plate);
    registration.trailerRegNo(this.trailer);
    // The page needs a moment to react to the plate.
    await wait();
    if (this.chance(0.5)) this.typeMileage();
    const mileage = vehicleCheck.mileage();
    this.log.push(`enters ${registration.vehicleRegNo()} ${this.trailer} ${mileage}`);
    const isSeen = this.noteMileage();
    await this.go('next');
    await this.answer(isSeen);
    this.plate = plate;
    if (this.signature !== this.describeVehicles()) this.signature = '';
    if (this.isOnline) for (const vehicle of [plate, this.trailer]) this.reported.add(vehicle);
    const isOther = this.distinctPairs.has(pairOf(this.last, plate));
    this.last = plate;
    if (!isSeen && !isOther) {
      this.mileages[this.lorry] = undefined;
      // The app cannot know that this is another lorry, but the driver sees the wrong mileage and corrects it.
      if (mileage) {
        await this.goTo('viewVehicleData', 'prev');
        this.typeMileage();
        await this.go('next');
        await this.answer(true);
      }
    }
    this.compare();
  }

  private async answer(isMileageSeen: boolean): Promise<void> {
    const { vehicleCheck } = this.vm;
    while (this.page !== 'viewVehicleCheckList') {
      if (this.chance(0.03)) await this.killApp();
      if (this.page === 'viewChangedVehicle') {
        const { from, to } = vehicleCheck.findChangedVehicle()!;
        const isSame = from.slice(0, 3) === to.slice(0, 3);
        if (!isSame) this.distinctPairs.add(pairOf(from, to));
        await this.go(isSame ? 'next' : 'abort');
      } else {
        if (this.page === 'viewVehicleData') {
          expect([vehicleCheck.lacksMileage, isMileageSeen]).toEqual([true, false]);
          const mileage = vehicleCheck.mileage();
          if (mileage) expect(isMileageOf(this.lorry, mileage)).toBe(true);
          if (this.chance(0.7)) this.typeMileage();
          else this.mileages[this.lorry] = Number(mileage) || undefined;
        }
        await this.go('next');
      }
    }
  }

  private found(type: string): Damages {
    const found: Damages = new Map();
    for (const { value, reasonCode, damageStatus, remark, image } of statusesOf(this.vm.vehicleCheck, type)) {
      const [reason] = reasonCode;
      const state = (reason?.damageStatus ?? damageStatus)() ?? '';
      found.set(reason ? `${value} ${reason.code}` : value, {
        state,
        remark,
        photos: image.map(({ id }) => id),
      });
    }
    return found;
  }

  private compare(): void {
    const mileage = this.vm.vehicleCheck.mileage();
    expect(Number(mileage) || undefined, `mileage of ${this.lorry}`).toBe(this.mileages[this.lorry]);
    this.compareDamages('truck', this.lorry);
    if (this.trailer) this.compareDamages('trailer', this.trailer);
  }

  private compareDamages(type: string, vehicle: string): void {
    const found = this.found(type);
    const notes = this.notesOf(vehicle);
    const expected = new Map(notes.entered);
    const plate = type === 'truck' ? this.plate : vehicle;
    const report = this.reported.has(plate) ? (this.reports[plate] ?? new Map()) : undefined;
    if (report) notes.reportedCodes = new Set(report.keys());
    // Without a network, the check has the earlier report or nothing.
    for (const [code, damage] of report ?? found)
      if (!expected.has(code) && !notes.takenBack.has(code)) expected.set(code, damage);
    expect(Object.fromEntries(found), vehicle).toEqual(Object.fromEntries(expected));
  }

  /** Marks, describes or removes a defect, or moves it to its next state. */
  private mark(): void {
    const { vehicleCheck } = this.vm;
    const [type, vehicle] =
      this.trailer && this.chance(0.3) ? ['trailer', this.trailer] : ['truck', this.lorry];
    const [code, path] = this.pick(Object.entries(items[type]!));
    const before = this.found(type).get(code);
    const choice = this.random();
    const entry = touch(vehicleCheck, path);
    if (before && choice < 0.3) {
      vehicleCheck.getRemark(entry);
      vehicleCheck.statusRemark(`${++this.count}`);
      vehicleCheck.saveRemark();
    } else if (before && choice < 0.5) {
      vehicleCheck.getImages(entry);
      const photo = Object.assign(new Image(), {
        id: `p${++this.count}`,
        content: 'AAAA',
        contentType: 'DAMAGE',
      });
      this.vm.image.data()[0]!.images.push(addDisplayState(photo));
      vehicleCheck.saveImages();
    } else tap(vehicleCheck, path);
    const after = this.found(type).get(code);
    this.log.push(`${vehicle} ${code}: ${JSON.stringify([before, after])}`);
    const { entered, takenBack, reportedCodes } = this.notesOf(vehicle);
    // A defect that the driver marks does not count as reported.
    if (!before) reportedCodes.delete(code);
    if (after) entered.set(code, after);
    else {
      entered.delete(code);
      if (reportedCodes.has(code)) takenBack.add(code);
    }
  }

  private describeVehicles(): string {
    return [this.lorry, this.trailer].filter(Boolean).join();
  }

  private async sign(): Promise<void> {
    if (this.plate !== this.lorry) return;
    const { vehicleCheck } = this.vm;
    await this.goTo('viewSignature', 'next');
    expect(!!vehicleCheck.signature()).toBe(!!this.signature);
    if (!this.signature) {
      this.signature = this.describeVehicles();
      vehicleCheck.signature(`data:image/png;base64,${btoa(this.signature)}`);
    }
    if (this.chance(0.5)) return this.goTo('viewVehicleCheckList', 'prev');
    const describe = ([code, { remark, photos }]: [string, Damage]) => [code, remark, ...photos];
    this.signed.push({
      signature: this.describeVehicles(),
      mileage: this.mileages[this.lorry],
      [this.lorry]: Array.from(this.found('truck'), describe),
      ...(this.trailer && { [this.trailer]: Array.from(this.found('trailer'), describe) }),
    });
    await this.go('next');
    for (const vehicle of [this.lorry, this.trailer]) delete this.notes[vehicle];
    await this.app.close();
    await this.compareWaiting();
    this.mileages = {};
    await this.open();
  }

  /** Checks that only vehicles with changes by the driver stay stored. */
  private async compareWaiting(): Promise<void> {
    for (const { number } of readUnfinished(await this.app.model.loadPersistantData(UNFINISHED_CHECK))) {
      const { entered, takenBack } = this.notesOf(number.slice(0, 3));
      expect(entered.size + takenBack.size, number).toBeGreaterThan(0);
    }
  }
}

interface SentCheck {
  AddInfo: {
    Signer: { Signature: { Data: string } };
    VehicleList: { RegistrationNo: string; Mileage?: number; StatusList: SentStatus[] }[];
  };
}

interface SentStatus {
  Value: string;
  AddInfo?: { ReasonCodeList?: { Code: string }[]; Remark?: string; ImageList?: { ImageId: string }[] };
}

function summarizeStatus({ Value, AddInfo = {} }: SentStatus): string[] {
  const { ReasonCodeList = [], Remark = '', ImageList = [] } = AddInfo;
  const code = [Value, ...ReasonCodeList.map(({ Code }) => Code)].join(' ');
  return [code, Remark, ...ImageList.map(({ ImageId }) => ImageId)];
}

const summarize = ({ AddInfo: { Signer, VehicleList } }: SentCheck): object => ({
  signature: atob(Signer.Signature.Data),
  mileage: VehicleList[0]!.Mileage,
  ...Object.fromEntries(
    VehicleList.map(({ RegistrationNo, StatusList }) => [
      RegistrationNo,
      StatusList.filter(({ Value }) => Value !== 'OK').map(summarizeStatus),
    ]),
  ),
});

test.each(listSeeds(2))('every entry is sent with its own lorry in random checks %i', async (seed) => {
  const random = createRandom(seed);
  const toggleDamageStatus = random() < 0.5;
  const vehicleData = { ...settings.vehicleData, prefillMileage: random() < 0.5 ? 'lastMileage' : 'empty' };
  const vehicleCheckSignature = { ...settings.vehicleCheckSignature, showSignatureField: false };
  let device: Device;
  const day = new Day(random, () => device);
  device = await startChecks(
    { showDamageReport: true, toggleDamageStatus, vehicleCheckSignature, vehicleData },
    { 'Damage/json/GetDamageStatusReport': day.report },
  );
  try {
    await day.play(30);
  } catch (error) {
    console.log([`seed ${seed}`, ...day.log.slice(-40)].join('\n'));
    throw error;
  }
});
