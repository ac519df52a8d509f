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

/** Returns the place at a distance in metres and a direction in radians. */
export const moved = ({ latitude, longitude }: Point, distance: number, direction: number): Point => ({
  latitude: latitude + (distance * Math.cos(direction)) / METRES_PER_DEGREE,
  longitude:
    longitude + (distance * Math.sin(direction)) / (METRES_PER_DEGREE * Math.cos((latitude * Math.PI) / 180)),
});

export interface Stop {
  id: string;
  /** The id that all versions of the stop share. */
  group: string;
  place: Point;
  orderState: number;
  isReplaced?: boolean;
  /** Times that were stored, by the driver or by the app, in milliseconds. */
  arrivals: number[];
  departures: number[];
}

type Started = ReturnType<typeof startMonitor>;

/**
 * Simulates a lorry with a faulty receiver of positions, and an app that may end at any moment. `stops` stands for the
 * database with the statuses.
 */
export class DrivenDay {
  readonly stops: Stop[] = [];
  /** Stops on which the driver works. */
  readonly open = new Set<string>();
  readonly vehicle: ScriptedDrive;
  hasReception = true;
  /** Whether the timers of the app are paused, as when another app is in front. */
  isAsleep = false;
  /** When the app last received a correct position. */
  lastFix = Date.now();
  private app?: Started & { positions: GeoModule };
  private visits = '{}';
  private readonly persistent = new Map<string, string>();
  private wrong?: { place: Point; rest: number };
  /** The listeners of the app. They are removed when it ends. */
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
    // The workflow that stores the statuses takes a moment.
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

  /** Passes the present stops to the monitor, as when the tour was read or has changed. */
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

  /** Replaces a stop by a new version, as when the dispatcher has changed its plan. Returns the new version. */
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
    // `clearAllTimers` has also set the clock back.
    vi.setSystemTime(now);
    const settings = Container.get(MdSettings);
    for (const listener of this.listening.mock.calls) settings.removeListener(...listener);
    this.listening.mockClear();
    this.app = undefined;
  }

  /** Stores the status of a stop, and notifies the monitor. */
  report(id: string, orderState: number, time = Date.now()): void {
    const stop = this.stops.find((one) => one.id === id)!;
    (orderState < 1100 ? stop.arrivals : stop.departures).push(time);
    stop.orderState = Math.max(stop.orderState, orderState);
    this.app?.monitor.updateGeoFenceState(id, orderState);
  }

  /** Locks updates for some time, as a screen does. */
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

  /** Returns the position that the app receives. Some are missing, wrong or inaccurate. */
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
