import { observable, observableArray } from 'knockout';
import { Container, Inject } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Reporting, ReportingLevel } from '../device/reporting';
import { MdSettings } from '../masterData/mdSettings';
import { Model } from '../model/model';
import { GeoModule } from '../model/positions/geoModule';

export enum TestResult {
  Pass = 'pass',
  Fail = 'fail',
  /** The driver has to say whether the test has passed. */
  Ask = 'ask',
}

type TestFunction = () => TestResult | Promise<TestResult>;

export class TestTableEntry {
  /** Whether the test is selected. */
  readonly checked = observable(true);
  /** Whether the test has passed. Null if it has not run. */
  readonly passed = observable<unknown>(null);

  /** A test is a function of the view model, or a workflow. */
  constructor(
    readonly name: string,
    readonly testFunction: TestFunction | null,
    readonly workflow?: string,
  ) {}
}

interface HardwareCheckParent {
  playAudio(name: string): Promise<void>;
  readonly network: {
    wifiPowerState(): string;
    wifiConnectedState(): string;
    phoneDataConnectionState(): string;
    turnWifiOn(): unknown;
    turnWifiOff(): unknown;
  };
}

interface NetworkTest {
  /** If Wi-Fi is in this state, it has to be switched for the test. */
  switchedWhen: 'enabled' | 'disabled';
  turn: 'turnWifiOn' | 'turnWifiOff';
  turnBack: 'turnWifiOn' | 'turnWifiOff';
  connection: 'wifiConnectedState' | 'phoneDataConnectionState';
}

const wifi: NetworkTest = {
  switchedWhen: 'disabled',
  turn: 'turnWifiOn',
  turnBack: 'turnWifiOff',
  connection: 'wifiConnectedState',
};
const mobileData: NetworkTest = {
  switchedWhen: 'enabled',
  turn: 'turnWifiOff',
  turnBack: 'turnWifiOn',
  connection: 'phoneDataConnectionState',
};

const SECONDS_TO_CONNECT = 60;
const RETRIES = 3;
const GPS_FIXES = [1, 2];

/** Repeats the work once a second until it returns true. Returns false after the last retry. */
async function repeat(retries: number, work: () => boolean | Promise<boolean>): Promise<boolean> {
  for (let rest = retries; !(await work()); rest--) {
    if (rest === 0) return false;
    await new Promise((resolve) => setTimeout(resolve, 1000));
  }
  return true;
}

/** Tests the parts of the device. */
export class HardwareCheckVm {
  @Inject(() => GeoModule) private readonly geoModule!: GeoModule;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Model) private readonly model!: Model;
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  readonly testTable = observableArray<TestTableEntry>();
  /** Index of the test that was looked up or run last. */
  lastActiveTestIndex = 0;
  /** The state of Wi-Fi before the tests. */
  private wifiPowerState = '';

  constructor(readonly baseVm: HardwareCheckParent) {
    Container.fillInjectionsOf(this);
  }

  initialize(): void {
    this.wifiPowerState = this.baseVm.network.wifiPowerState();
    this.testTable([
      new TestTableEntry('scannerTest', null, 'hardwareCheck/hwCheckScannerWf'),
      new TestTableEntry('speakerTest', () => this.speakerTest()),
      new TestTableEntry('cameraTest', null, 'hardwareCheck/hwCheckCameraWf'),
      new TestTableEntry('wwanTest', () => this.wwanTest()),
      new TestTableEntry('wlanTest', () => this.wifiTest()),
      new TestTableEntry('touchscreenTest', null, 'hardwareCheck/hwCheckTouchWf'),
      new TestTableEntry('batteryTest', null, 'hardwareCheck/hwCheckBatteryWf'),
      new TestTableEntry('gpsTest', () => this.gpsTest()),
    ]);
  }

  resetTestResults(): true {
    for (const { passed } of this.testTable()) passed(null);
    this.lastActiveTestIndex = 0;
    return true;
  }

  getWorkflowByTestname(name: string): string | null | undefined {
    const test = this.activate(name);
    return test ? test.workflow : null;
  }

  /** Runs the function of a test. Returns "unknownTest" if it has none. */
  callTestFunction(name: string): ReturnType<TestFunction> | 'unknownTest' {
    return this.activate(name)?.testFunction?.() ?? 'unknownTest';
  }

  isTestTableEntryMarked(): boolean {
    return this.testTable().some(({ checked }) => checked());
  }

  /** Selects all tests if less than half of them are selected, otherwise none. */
  toggleTableEntryMarks(): void {
    const entries = this.testTable();
    const marked = entries.filter(({ checked }) => checked());
    for (const { checked } of entries) checked(marked.length < entries.length / 2);
  }

  getTestResultIcon(passed: unknown): string {
    if (passed === null) return 'mox_icons_negativ';
    return passed === true ? 'mox_icons_ok mox-green' : 'mox_icons_cancel mox-red';
  }

  /** Stores the result of the last active test. Returns whether there is such a test. */
  lastTestPassed(result: unknown): boolean {
    const test = this.testTable()[this.lastActiveTestIndex];
    test?.passed(result);
    return !!test;
  }

  /** Returns the name of the next selected test, or an empty text. */
  getNextActiveTest(first?: boolean): string {
    const rest = this.testTable().slice(first ? 0 : this.lastActiveTestIndex + 1);
    return rest.find(({ checked }) => checked())?.name ?? '';
  }

  /** Logs a result. Its level is critical, because the filter of the log never drops such records. */
  reportTestResult(text: string): void {
    const name = this.testTable()[this.lastActiveTestIndex]?.name ?? 'unknown';
    this.reporting.report(ReportingLevel.CRITICAL, 'application', 'viewmodel/hardwareCheckVm', name, text);
  }

  /** Plays a sound. The driver has to say whether it was heard. */
  speakerTest(): TestResult {
    this.baseVm.playAudio('newmessage').catch(ignoreError);
    return TestResult.Ask;
  }

  gpsTest(): TestResult {
    const hasFix = GPS_FIXES.includes(this.geoModule.lastPosition().quality.typeOfFix);
    return this.conclude(hasFix ? '' : 'no fix');
  }

  wifiTest(): Promise<TestResult> {
    return this.testNetwork(wifi);
  }

  wwanTest(): Promise<TestResult> {
    return this.testNetwork(mobileData);
  }

  destroy(): void {}

  /** Tests a connection to the back-end. Switches Wi-Fi if necessary, and back afterwards. */
  private async testNetwork({ switchedWhen, turn, turnBack, connection }: NetworkTest): Promise<TestResult> {
    const { network } = this.baseVm;
    const isSwitched = this.wifiPowerState === switchedWhen;
    if (isSwitched) network[turn]();
    const isConnected = await repeat(SECONDS_TO_CONNECT, () => network[connection]() === 'connected');
    const isAnswered = isConnected && (await repeat(RETRIES, () => this.isBackendThere()));
    if (isSwitched) network[turnBack]();
    if (!isConnected) return this.conclude('connection to server failed');
    return this.conclude(isAnswered ? '' : `web request failed ${RETRIES} times`);
  }

  private async isBackendThere(): Promise<boolean> {
    const { mdSettings, model } = this;
    try {
      await (model.hasOwnConfiguration() ? model.heartbeat() : mdSettings.checkForUpdate());
      return true;
    } catch (error) {
      ignoreError(error);
      return false;
    }
  }

  /** @param fault the reason why the test has failed, or an empty text */
  private conclude(fault: string): TestResult {
    this.reportTestResult(fault ? `test failed, ${fault}` : 'test passed');
    return fault ? TestResult.Fail : TestResult.Pass;
  }

  private activate(name: string): TestTableEntry | undefined {
    const index = this.testTable().findIndex((test) => test.name === name);
    if (index >= 0) this.lastActiveTestIndex = index;
    return this.testTable()[index];
  }
}
