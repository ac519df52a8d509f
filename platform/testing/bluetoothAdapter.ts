/*
 * Keeps a fixed set of simulated devices in memory, whose flags for reach, bond and connection
 * decide how calls of the app end. Calls enter through `plugin`, which applies the fault that the
 * test has chosen and then runs the operation. Slow operations report their outcome later, as
 * events through `emit`. A test changes the same state directly with `switch`, `move`, `drive` and
 * `silence`. At most one search is remembered in `search`, and one interval in `streaming` carries
 * the data of the box.
 */
import type { ArgumentRecord, PluginFactory, PluginOperations } from '../bridge';

type Kind = 'dravik' | 'pelluxCarbox' | 'headset';

export interface DeviceAround {
  address: string;
  name: string;
  /** Missing if the app does not connect with the device. */
  kind?: Kind;
  pin: string;
  isInReach: boolean;
  isBonded: boolean;
  isConnected: boolean;
}

/** How a call fails: it is refused, or never answered, or answered after this many milliseconds. */
export type Fault = 'refused' | 'silent' | number | undefined;

const OFF = 0;
const ON = 3;
/**
 * The delays from here to `SECOND` are in milliseconds. `SEARCH` is the length of a whole search,
 * not of one step.
 */
const SWITCHING = 500;
const PAIRING = 2000;
const CONNECTING = 1000;
const SEARCH = 12_000;
const SECOND = 1000;
const SECONDS_PER_HOUR = 3600;

const getSeconds = () => Math.floor(Date.now() / SECOND);
const wait = (delay: number) => new Promise<void>((resolve) => setTimeout(resolve, delay));

const createDevice = (address: string, name: string, kind?: Kind): DeviceAround => ({
  address,
  name,
  kind,
  pin: '0000',
  isInReach: true,
  isBonded: false,
  isConnected: false,
});

/**
 * Simulates a Bluetooth adapter with devices in reach, as the native plugin "Bluetooth". The box of the vehicle sends
 * its driving data every second.
 */
export class BluetoothAdapter {
  readonly box = createDevice('B0:01', 'MOX Dravik premium <AB 7          >', 'dravik');
  readonly carbox = createDevice('C0:01', 'Carbox 12', 'pelluxCarbox');
  readonly headset = createDevice('A0:01', 'Headset 3', 'headset');
  readonly printer = createDevice('F0:01', 'Printer');
  devices = [this.printer, this.box, this.carbox, this.headset];
  /** Distance in kilometres, speed in km/h, fuel in litres, level in percent. */
  readonly vehicle = {
    distance: 123_456,
    speed: 72,
    fuel: 54_321,
    fuelLevel: 80,
    driver: 'DF000012345671',
    vin: 'VIN7',
  };
  /** When the vehicle began to drive or to stand, in Unix seconds. */
  private since = getSeconds();
  /** The data that the app has sent to the carbox. */
  readonly received: string[] = [];
  isOn = true;
  /**
   * Asked at each call with the native name of the operation, so a test can replace it at any
   * time.
   */
  getFault: (operation: string) => Fault = () => undefined;

  emit: (eventName: string, record?: unknown) => void = () => {};
  private search?: { found: DeviceAround[]; timer: ReturnType<typeof setTimeout> };
  private lastFound: DeviceAround[] = [];
  private streaming?: ReturnType<typeof setInterval>;

  /**
   * A further call redirects all events to the new `emit`, while devices, bonds and connections
   * stay as they are.
   */
  readonly plugin: PluginFactory = (emit) => {
    this.emit = emit;
    const operations: PluginOperations = {};
    for (const [name, run] of Object.entries(this.operations))
      operations[name] = async (args) => {
        const fault = this.getFault(name);
        if (fault === 'refused') throw new Error(`${name} was refused`);
        // This promise never settles, so the operation does not run and changes no state.
        if (fault === 'silent') await new Promise(() => {});
        // This delay comes on top of that of the operation: with 3000, `connectToDravik` is
        // answered after 4000 ms.
        if (typeof fault === 'number') await wait(fault);
        return run(args);
      };
    return operations;
  };

  /** Switches the adapter on or off, as the driver can do in the settings of the system. */
  switch(isOn: boolean): void {
    // Both values must be taken before `isOn` is overwritten, or they would always be equal.
    const [previous, current] = [this.isOn ? ON : OFF, isOn ? ON : OFF];
    this.isOn = isOn;
    if (!isOn) {
      this.endSearch();
      // The plugin does not report that the connections are lost.
      for (const device of this.devices) device.isConnected = false;
      clearInterval(this.streaming);
    }
    this.emit('adapterState', { previous, current, address: '00:11' });
  }

  /** Brings a device into reach or out of it. */
  move(device: DeviceAround, isInReach: boolean): void {
    // A device out of reach loses its connection, but coming back does not restore it; the app has
    // to connect again.
    device.isInReach = isInReach;
    if (!isInReach) this.disconnect(device);
  }

  /** Sets the speed of the vehicle in km/h; 0 if it stands. */
  drive(speed: number): void {
    this.vehicle.speed = speed;
    this.since = getSeconds();
  }

  /** Stops the data of the box, which stays connected. */
  silence(): void {
    clearInterval(this.streaming);
  }

  private readonly operations: PluginOperations = {
    setAdapterEnabled: async ({ enabled }) => {
      await wait(SWITCHING);
      // Compared only after the delay, so a switch by the test in the meantime counts. If the
      // state is already right, there is no event.
      if (enabled !== this.isOn) this.switch(enabled);
    },
    getDeviceAddress: () => ({ address: '00:11' }),
    getDeviceName: () => ({ name: 'Terminal' }),
    getBondedDevices: () => ({ devices: this.devices.filter(({ isBonded }) => isBonded).map(describe) }),
    getFoundDevices: () => ({ devices: this.lastFound.map(describe) }),
    startSearch: () => this.startSearch(),
    stopSearch: () => {
      if (this.endSearch()) this.emit('searchCancelled');
    },
    startPairingWithDevice: ({ address, pin }) => {
      // Without power the call itself fails. Otherwise it returns at once, and the outcome follows
      // as `pairingResult` two seconds later.
      this.requirePower();
      setTimeout(() => this.pair(address, pin), PAIRING);
    },
    stopPairingWithDevice: () => {},
    removeBond: ({ address }) =>
      this.removeBonds(this.devices.filter((device) => device.address === address)),
    removeAllBonds: () => this.removeBonds(this.devices),
    connectToDravik: (args) => this.connect(args, 'dravik'),
    disconnectFromDravik: () => this.disconnect(this.box),
    connectToPelluxCarbox: (args) => this.connect(args, 'pelluxCarbox'),
    disconnectFromPelluxCarbox: () => this.disconnect(this.carbox),
    sendToPelluxCarbox: ({ data }) => {
      this.received.push(data);
    },
    connectToHeadset: (args) => this.connect(args, 'headset'),
    disconnectFromHeadset: () => this.disconnect(this.headset),
    startHeadset: () => {},
    stopHeadset: () => {},
    makeDeviceDiscoverable: () => {
      this.emit('adapterState', { previousScanMode: 1, currentScanMode: 3 });
    },
  };

  private requirePower(): void {
    if (!this.isOn) throw new Error('The adapter is off');
  }

  private startSearch(): void {
    this.requirePower();
    if (this.search) throw new Error('[1] A search goes on');
    const found: DeviceAround[] = [];
    // The candidates are fixed when the search starts. A device that is moved into reach later is
    // not found by this search.
    const around = this.devices.filter(({ isInReach, isConnected }) => isInReach && !isConnected);
    const next = () => {
      const device = around.shift();
      if (device) {
        found.push(device);
        this.emit('foundDevice', describe(device));
      } else {
        this.lastFound = found;
        // Cleared before the event, so that a listener can start the next search right away.
        this.search = undefined;
        this.emit('searchFinished');
        return;
      }
      // A listener of `foundDevice` may have stopped the search; then no further step is planned.
      if (this.search) this.search.timer = setTimeout(next, step);
    };
    // One step per device and a last one for the end. With four devices a step takes 12000 / 5 =
    // 2400 ms: they are found after 2400, 4800, 7200 and 9600 ms, and the search finishes after
    // 12000 ms.
    const step = SEARCH / (around.length + 1);
    this.search = { found, timer: setTimeout(next, step) };
    this.emit('searchStarted');
  }

  private endSearch(): boolean {
    // Stopping leaves `lastFound` untouched, so `getFoundDevices` still returns the result of the
    // last finished search.
    clearTimeout(this.search?.timer);
    const wasRunning = !!this.search;
    this.search = undefined;
    return wasRunning;
  }

  private pair(address: string, pin: string): void {
    const device = this.devices.find((candidate) => candidate.address === address);
    // Judged when the delay is over. An unknown address, a wrong PIN, a device out of reach or an
    // adapter without power all give the result 0.
    const isPaired = this.isOn && !!device?.isInReach && device.pin === pin;
    if (isPaired) device.isBonded = true;
    this.emit('pairingResult', { address, result: isPaired ? 1 : 0 });
  }

  private removeBonds(devices: DeviceAround[]): void {
    for (const device of devices) {
      // Devices without a bond are skipped, so the event is sent only for bonds that existed.
      if (!device.isBonded) continue;
      device.isBonded = false;
      this.emit('deviceBondLost', { address: device.address });
    }
  }

  private async connect({ address, connectMode }: ArgumentRecord, kind: Kind): Promise<void> {
    this.requirePower();
    await wait(CONNECTING);
    const device = this.devices.find((candidate) => candidate.address === address);
    // The connect mode 1 needs no bond; any other needs one. Power is checked again, because it
    // may have gone during the delay. A failure here is an event with the result 2, not a rejected
    // call.
    const isConnected = this.isOn && !!device?.isInReach && (device.isBonded || connectMode === 1);
    if (device) device.isConnected = isConnected;
    this.emit(`${kind}ConnectResult`, { address, result: isConnected ? 1 : 2 });
    if (!isConnected) return;
    if (kind === 'headset')
      this.emit('headsetConnectionState', { ...describe(device), connected: 2, audio: 2 });
    if (kind === 'dravik') this.startStreaming();
  }

  private disconnect(device: DeviceAround): void {
    // Makes repeated calls harmless: the loss is reported once per connection.
    if (!device.isConnected) return;
    device.isConnected = false;
    if (device.kind === 'dravik') clearInterval(this.streaming);
    if (device.kind) this.emit(`${device.kind}ConnectionLost`, { address: device.address });
  }

  private startStreaming(): void {
    const { vehicle } = this;
    this.emit('dravikInfo', { hwid: 7, swversion: '2.1', channels: 3 });
    this.emit('dravikTruckInfo', { vin: vehicle.vin, vrn: 'AB 7' });
    // Connecting again would otherwise leave two intervals running, which would count the distance
    // twice.
    clearInterval(this.streaming);
    this.streaming = setInterval(() => {
      // One second at 72 km/h adds 72 / 3600 = 0.02 km.
      vehicle.distance += vehicle.speed / SECONDS_PER_HOUR;
      this.emit('dravikEisData', {
        tachotime: getSeconds(),
        workingstate: vehicle.speed > 0 ? 3 : 0,
        workingstatetime: this.since,
        driver1id: vehicle.driver,
        vehicledistance: vehicle.distance,
        fuelconsumption: vehicle.fuel,
        fuellevel: vehicle.fuelLevel,
      });
    }, SECOND);
  }
}

/**
 * Passes on only the address and the name, with a fixed signal strength; PIN and flags stay inside
 * the simulation.
 */
const describe = ({ address, name }: DeviceAround) => ({ address, name, rssi: -60 });
