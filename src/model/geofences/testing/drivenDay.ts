import { vi } from 'vitest';
import type { LocationFix } from '../../../../platform/plugins';
import { type Leg, type Point, ScriptedDrive } from '../../../../platform/testing/drive';
import { createTestPlatform } from '../../../../platform/testing/plugins';
import type { DateTime } from '../../../core/date';
import { Container } from '../../../core/dependencyInjection';
import { settle } from '../../../core/testing/fakeClock';
import { Location } from '../../../device/location';
import { MdSettings } from '../../../masterData/mdSettings';
import type { Transaction } from '../../data/task/transaction';
import { GeoModule } from '../../positions/geoModule';
import { UpdateLockType } from '../../tourData/updateLocks';
import { circle, startMonitor } from './startMonitor';

const METRES_PER_DEGREE = 111_320;
export const RADIUS = 150;

/** In metres and radians. */
export const moved = ({ latitude, longitude }: Point, distance: number, direction: number): Point => ({
  latitude: latitude + (distance * Math.cos(direction)) / METRES_PER_DEGREE,
  longitude:
    longitude + (distance * Math.sin(direction)) / (METRES_PER_DEGREE * Math.cos((latitude * Math.PI) / 180)),
});

export interface Stop {
  id: string;
  /** Shared by its versions. */
  group: string;
  place: Point;
  orderState: number;
  isReplaced?: boolean;
  /** What has been written down, by whomever, in milliseconds. */
  arrivals: number[];
  departures: number[];
}

type Started = ReturnType<typeof startMonitor>;

/**
 * A lorry on its way, with a receiver that errs, and an app that ends at any moment. The statuses of the stops are what
 * the database holds.
 */
export class DrivenDay {
  readonly stops: Stop[] = [];
  /** Stops on which the driver works. */
  readonly open = new Set<string>();
  readonly vehicle: ScriptedDrive;
  hasReception = true;
  /** No timer of the app runs, as while another one is in front. */
  isAsleep = false;
  /** When the app last heard where the vehicle really is. */
  lastFix = Date.now();
  private app?: Started & { positions: GeoModule };
  private visits = '{}';
  private readonly persistent = new Map<string, string>();
  private wrong?: { place: Point; rest: number };
  /** Those of an app that has ended would live on. */
  private readonly listening = vi.spyOn(Container.get(MdSettings), 'addListener');

  constructor(
    private readonly geoFencing: object,
    start: Point,
    readonly random: () => number,
  ) {
    this.vehicle = new ScriptedDrive(start);
    this.vehicle.receive = (fix) => this.receive(fix);
  }

  get isRunning(): boolean {
    return !!this.app;
  }

  between = (least: number, most: number) => least + this.random() * (most - least);

  async start(): Promise<void> {
    const location = new Location();
    await location.initialize(createTestPlatform({ Location: this.vehicle.plugin }).platform.location);
    Container.provide(Location, () => location);
    const positions = new GeoModule();
    await positions.initialize({
      getRepository: () => ({ saveGeoTrackPosition: async () => undefined }),
      loadPersistantData: async (name) => this.persistent.get(name),
      savePersistantData: async (name, text) => void this.persistent.set(name, text),
      transmitGeoTrack: async () => undefined,
    });
    const started = startMonitor(this.geoFencing, positions);
    const { monitor, model, stored } = started;
    stored.visits = this.visits;
    monitor._visits = JSON.parse(this.visits);
    const app = { ...started, positions };
    this.app = app;
    model.checkTransactionsInUse = (ids) => ids.some((id) => this.open.has(id));
    // The workflow behind the statuses takes a moment.
    const routeTo = (_route: string, { status }: { status: { [key: string]: unknown }[] }) => {
      const now = Date.now();
      setTimeout(
        () => {
          for (const { ANKG = [], ABFG = [], statusDateTime } of status) {
            const time = statusDateTime ? Number(statusDateTime as DateTime) : now;
            for (const id of ANKG as string[]) this.report(id, 1050, time);
            for (const id of ABFG as string[]) this.report(id, 1100, time);
          }
        },
        this.between(0, 3000),
      );
      return null;
    };
    Object.assign(monitor, { router: { routeTo } });
    this.plan();
    positions.startWatch();
    await settle();
  }

  /** The tour has been read, or has changed. */
  plan(): void {
    const monitor = this.app?.monitor;
    if (!monitor) return;
    monitor.prepareUpdate();
    const open = this.stops.filter(({ orderState, isReplaced }) => orderState < 1100 && !isReplaced);
    for (const stop of open) {
      const group = open.filter(
        ({ place, orderState }) => place === stop.place && orderState === stop.orderState,
      );
      if (group[0] !== stop) continue;
      const records = group.map(({ id, group, orderState }) => ({
        taskRefId: id,
        taskGroupId: group,
        currentStatus: { orderState },
      }));
      const geoFence = circle(0, { geoCoordinateList: [stop.place], radius: RADIUS });
      const ids = group.map(({ id }) => id);
      monitor.addGeoFence('tour', ids, records as Transaction[], geoFence, '', stop.orderState);
    }
    monitor.finishUpdate();
  }

  /** The dispatcher has changed the plan of the stop. Gives its new version. */
  renew(stop: Stop): Stop {
    stop.isReplaced = true;
    const next = {
      ...stop,
      id: `${stop.id}'`,
      orderState: 0,
      isReplaced: false,
      arrivals: [],
      departures: [],
    };
    this.stops.push(next);
    this.plan();
    return next;
  }

  end(): void {
    const { app } = this;
    if (!app) return;
    this.visits = app.stored.visits;
    app.positions.stopWatch();
    const now = Date.now();
    vi.clearAllTimers();
    // That also sets the clock back.
    vi.setSystemTime(now);
    const settings = Container.get(MdSettings);
    for (const listener of this.listening.mock.calls) settings.removeListener(...listener);
    this.listening.mockClear();
    this.app = undefined;
  }

  /** The status of a stop is stored, and the monitor hears of it. */
  report(id: string, orderState: number, time = Date.now()): void {
    const stop = this.stops.find((one) => one.id === id)!;
    (orderState < 1100 ? stop.arrivals : stop.departures).push(time);
    stop.orderState = Math.max(stop.orderState, orderState);
    this.app?.monitor.updateGeoFenceState(id, orderState);
  }

  /** A screen keeps updates away for some time. */
  lock(seconds: number): void {
    const model = this.app?.model;
    const lock = { type: UpdateLockType.Hard };
    model?.lockUpdates(lock);
    setTimeout(() => model?.unlockUpdates(lock), seconds * 1000);
  }

  async drive(leg: Leg, watch: () => void): Promise<void> {
    for (const _second of this.vehicle.advance(leg)) {
      watch();
      if (this.isAsleep) vi.setSystemTime(Date.now() + 1000);
      else vi.advanceTimersByTime(1000);
    }
    await settle();
  }

  /** One fix in thirty is no good. */
  private receive(fix: LocationFix): LocationFix | undefined {
    if (!this.hasReception) return undefined;
    const chance = this.random();
    if (this.wrong && --this.wrong.rest < 0) this.wrong = undefined;
    if (!this.wrong && chance < 0.004) {
      const distance = 500 * 10 ** this.between(0, 3);
      this.wrong = {
        place: moved(this.vehicle.place, distance, this.between(0, 7)),
        rest: this.between(0, 10),
      };
    }
    if (this.wrong) return { ...fix, ...this.wrong.place };
    if (chance < 0.01) return { ...fix, latitude: 0, longitude: 0 };
    if (chance < 0.02) return undefined;
    if (chance < 0.035) {
      const accuracy = this.between(101, 3000);
      return { ...fix, ...moved(fix, accuracy * this.random(), this.between(0, 7)), accuracy };
    }
    this.lastFix = Date.now();
    return fix;
  }
}
