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
  /** Only the driver knows. */
  Ask = 'ask',
}

type TestFunction = () => TestResult | Promise<TestResult>;

export class TestTableEntry {
  /** It is to run. */
  readonly checked = observable(true);
  /** Null: not tested. */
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
  /** Wi-Fi is switched for the test when it was so before. */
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

/** Tries until it works, once a second; gives whether it did. */
async function repeat(retries: number, work: () => boolean | Promise<boolean>): Promise<boolean> {
  for (let rest = retries; !(await work()); rest--) {
    if (rest === 0) return false;
    await new Promise((resolve) => setTimeout(resolve, 1000));
  }
  return true;
}

/** Finds out whether the parts of the device work. */
export class HardwareCheckVm {
  @Inject(() => GeoModule) private readonly geoModule!: GeoModule;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Model) private readonly model!: Model;
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  readonly testTable = observableArray<TestTableEntry>();
  /** Place of the test that was looked up or run last. */
  lastActiveTestIndex = 0;
  /** Before the tests. */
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

  /** Only some tests have a function. */
  callTestFunction(name: string): ReturnType<TestFunction> | 'unknownTest' {
    return this.activate(name)?.testFunction?.() ?? 'unknownTest';
  }

  isTestTableEntryMarked(): boolean {
    return this.testTable().some(({ checked }) => checked());
  }

  /** Marks all when most are not, else none. */
  toggleTableEntryMarks(): void {
    const entries = this.testTable();
    const marked = entries.filter(({ checked }) => checked());
    for (const { checked } of entries) checked(marked.length < entries.length / 2);
  }

  getTestResultIcon(passed: unknown): string {
    if (passed === null) return 'mox_icons_negativ';
    return passed === true ? 'mox_icons_ok mox-green' : 'mox_icons_cancel mox-red';
  }

  /** Tells whether there is a test that has this result. */
  lastTestPassed(result: unknown): boolean {
    const test = this.testTable()[this.lastActiveTestIndex];
    test?.passed(result);
    return !!test;
  }

  /** Gives the name of the next test that is to run, or nothing. */
  getNextActiveTest(first?: boolean): string {
    const rest = this.testTable().slice(first ? 0 : this.lastActiveTestIndex + 1);
    return rest.find(({ checked }) => checked())?.name ?? '';
  }

  /** The log takes it whatever its filter says. */
  reportTestResult(text: string): void {
    const name = this.testTable()[this.lastActiveTestIndex]?.name ?? 'unknown';
    this.reporting.report(ReportingLevel.CRITICAL, 'application', 'viewmodel/hardwareCheckVm', name, text);
  }

  /** Whether the sound was heard is for the driver to say. */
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

  /** Afterwards Wi-Fi is as it was before. */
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

  /** @param fault empty when there is none */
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
