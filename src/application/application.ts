/*
 * Brings the app from the bare page to its first screen. `initialize` prepares the database and
 * the listeners, starts the device services, asks for permissions and loads the model, and then
 * hands over to `open`. That adds the routes, opens the route "startup" and waits for its data.
 * Work that can wait is handed to `firstPage.afterwards`, so that it does not hold up the start.
 * The steps build on each other, so their order matters. Apart from the start, the class keeps a
 * set of named timers for other code.
 */
import { LiveConfig } from '../contracts/liveConfig';
import { type BaseConfig, mox } from '../contracts/mox';
import { AppInfo } from '../core/appInfo';
import { AppStack } from '../core/appStack';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { FirstPage } from '../core/firstPage';
import { ignoreError } from '../core/ignoreError';
import { type LongTimer, startLongInterval } from '../core/longTimer';
import { Mediator } from '../core/mediator';
import { ObjectFactory } from '../core/objectFactory';
import { RepositoryMapper, WebServiceMapper } from '../core/objectMapper';
import { ObjectSerializer } from '../core/objectSerializer';
import { Router } from '../core/router';
import { UserPackage } from '../core/userPackage';
import { View } from '../core/view';
import { waitAtMost } from '../core/waitAtMost';
import { Device } from '../device/device';
import { startDeviceServices } from '../device/deviceServices';
import { InputBlocker } from '../device/inputBlocker';
import { LocationManager } from '../device/locationManager';
import { Mdm } from '../device/mdm';
import { Navigation } from '../device/navigation';
import { Notification } from '../device/notification';
import { Reporting, ReportingLevel } from '../device/reporting';
import { Scanner } from '../device/scanner';
import * as sqlite from '../device/sqlite';
import { Transponder } from '../device/transponder';
import { MdSettings } from '../masterData/mdSettings';
import { ThemeModule } from '../model/appearance/themeModule';
import { recordClasses } from '../model/data/recordClasses';
import { DriveTime } from '../model/driveTime/driveTime';
import { Model } from '../model/model';
import { mappings } from '../model/repository/mapping';
import { Repository } from '../model/repository/repository';
import { mappings as webServiceMappings } from '../model/webservice/mapping';
import { webserviceSerializerData } from '../model/webservice/serializer';
import { applySettings } from './applySettings';
import { writeBackupFile } from './backupWriter';
import { followBox } from './boxEvents';
import { blockInputWhileBusy } from './busyBlocker';
import { Channel } from './controlChannelLogic';
import { Cursor } from './cursor';
import { askToKeepData, checkDatabase } from './databaseCheck';
import { watchDeviceState } from './deviceState';
import { logErrors } from './errorLog';
import { followTimeZone } from './followTimeZone';
import { followPushes } from './pushActions';
import { followRegistration, reportDeviceToAgent } from './registrationChanges';
import { followInputLanguage, followScreenKeyboard } from './screenKeyboard';
import { followHardwareKeys } from './shortcuts';
import { StepTimeouts } from './stepTimeouts';
import { Watchdog } from './watchdog';

const REBOOT_NEEDED = 2;
/**
 * Milliseconds that the start waits for the driver's answers to permission prompts. After that, the app opens anyway.
 */
const PERMISSION_TIMEOUT = 10_000;
const SHOWN_NOTIFICATIONS = ['ORDER', 'MESSAGE', 'NEW_DDD_INSTRUCTION'];

/** Starts the parts of the app in the order in which they depend on each other. */
@Service()
export class Application {
  @Inject(() => AppInfo) private readonly app!: AppInfo;
  @Inject(() => AppStack) private readonly appStack!: AppStack;
  @Inject(() => Device) private readonly device!: Device;
  @Inject(() => FirstPage) private readonly firstPage!: FirstPage;
  @Inject(() => Mdm) private readonly mdm!: Mdm;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Model) private readonly model!: Model;
  @Inject(() => Notification) private readonly notification!: Notification;
  @Inject(() => Reporting) private readonly reporting!: Reporting;
  @Inject(() => Router) private readonly router!: Router;
  @Inject(() => Scanner) private readonly scanner!: Scanner;
  @Inject(() => UserPackage) private readonly userPackage!: UserPackage;

  /**
   * Holds a timer until `stopTimer` removes it, so an entry means that the timer is running.
   */
  private readonly timers = new Map<string, LongTimer>();

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** Calls `callback` every `period` milliseconds. Replaces a timer of the same name. */
  startTimer(name: string, period: number, callback: () => void, context?: unknown): void {
    // The old timer must be cancelled first. Setting the new entry alone would drop the only
    // reference to it, and it would go on calling with no way to stop it.
    this.stopTimer(name);
    this.timers.set(name, startLongInterval(callback.bind(context), period));
  }

  /**
   * Does nothing if there is no timer of this name, which is why `startTimer` can call it every
   * time.
   */
  stopTimer(name: string): void {
    this.timers.get(name)?.cancel();
    this.timers.delete(name);
  }

  isTimerStarted(name: string): boolean {
    return this.timers.has(name);
  }

  /** Reloads the page. Remote support uses this. */
  reloadWebApp(): void {
    Container.get(LocationManager).reloadWebApp();
  }

  /** Resolves when the data of the first screen are there. */
  async initialize(config: BaseConfig): Promise<void> {
    // The methods are bound, because callers take them from this object and they would otherwise
    // lose their own `this`.
    mox.debug = {
      routeTo: this.router.routeTo.bind(this.router),
      onScanDone: this.scanner.onScanDone.bind(this.scanner),
    };
    sqlite.initialize(mox.platform.sqlite);
    Container.get(Repository).openEarly();
    this.app.initialize(config.env);
    // Accepts taps from the first page on. Before that, the driver sees nothing that could be tapped.
    this.firstPage.expect(View.viewChangedEvent, () => Container.get(InputBlocker).acceptClicks());
    this.followEvents();
    await startDeviceServices(mox.platform);
    await waitAtMost(PERMISSION_TIMEOUT, this.requestPermissions().catch(ignoreError), undefined);
    this.loadTables();
    await this.model.initialize(config.webservicePrefix, config.deviceType);
    await checkDatabase();
    // Both run at the same time, and the start waits for the slower one. For other app types the
    // second entry is just `false`, which `Promise.all` accepts as a finished value.
    await Promise.all([
      Container.get(ThemeModule).initialize(),
      this.app.type === 'LIVECONFIG' && Container.get(LiveConfig).initialize(),
    ]);
    await this.open(config);
  }

  /** Adds the listeners for events that can occur before the first page is shown. */
  private followEvents(): void {
    this.reporting.initialize(mox.platform.reporting);
    logErrors();
    Container.get(LocationManager).initialize();
    followScreenKeyboard();
    followHardwareKeys();
    followTimeZone();
    this.device.addBackButtonListener(() => this.appStack.notifyBack());
    this.followNavigation();
    this.mdm.onLowBattery((status) => {
      // Status 2 leads to the text "lowBatteryWarning.reboot", any other status to
      // "lowBatteryWarning.warning".
      const warning = status === REBOOT_NEEDED ? 'reboot' : 'warning';
      this.router.routeTo('resultView', {
        resultViewTitle: 'lowBatteryWarning.title',
        resultViewText: `lowBatteryWarning.${warning}`,
      });
    });
    this.mdm.onRebootRecommended(() => this.router.routeTo('onlineWatchdog'));
    this.mdm.onNotificationsCountChanged((counts) => {
      const { sms, voiceCall, vadevaVura } = counts;
      const settings =
        this.mdSettings.getSettings<Partial<Record<string, { showPopUp?: boolean }>>>('systemNotifications');
      // A count matters only if it is above zero and its setting has `showPopUp`. For example, two
      // text messages open the pop-up if `sms.showPopUp` is true, but not if the settings are
      // missing. The pop-up then receives all counts, including those that would not have opened
      // it.
      const isShown = (count: number, name: string) => count > 0 && settings?.[name]?.showPopUp;
      if (isShown(sms, 'sms') || isShown(voiceCall, 'voiceCall') || isShown(vadevaVura, 'chat'))
        this.router.routeTo('systemNotificationsPopUp', { ...counts });
    });
  }

  private followNavigation(): void {
    const navigation = Container.get(Navigation);
    navigation.onDestinationReached(() => {
      // The setting is read at each arrival, so a change applies without a listener.
      if (this.mdSettings.getSettings('core.navigation.destinationReached') === 'switchToApp')
        this.device.getIntoForeground().catch(ignoreError);
    });
    navigation.onLicenseChanged((id) => this.model.saveNavigationLicence(id));
  }

  /** Asks for permissions. The app also starts without them. */
  private async requestPermissions(): Promise<void> {
    const names = this.mdm.isInstalled() ? ['storage', 'manage-storage'] : [];
    if (this.notification.isAvailable()) names.push('notification');
    // Asks for one permission after the other, because each request is awaited. If a request is
    // rejected, the remaining ones are skipped; `initialize` ignores the error and goes on.
    for (const name of names) await this.device.requestAppPermissions([name]);
  }

  /**
   * Loads the tables for the conversion between database rows, answers of the back-end and records. The package of the
   * edition may add entries.
   */
  private loadTables(): void {
    // Without a package, or if it has no model, the second entry of each list below is undefined.
    const extension = this.userPackage.userPackage?.model;
    Container.get(ObjectFactory).initialize([recordClasses, extension?.data]);
    Container.get(RepositoryMapper).initialize([mappings, extension?.mapping?.repository]);
    Container.get(WebServiceMapper).initialize([webServiceMappings, extension?.mapping?.webservice]);
    Container.get(ObjectSerializer).initialize([webserviceSerializerData, extension?.serializer]);
  }

  /**
   * Sets up what needs the loaded model and settings, and opens the first screen. The routes come
   * first, because "startup" is looked up among them. The returned promise ends with the data of
   * that screen, not with the work handed to `afterwards`.
   */
  private async open({ deviceType }: BaseConfig): Promise<void> {
    this.addRoutes();
    this.followTransponder();
    // Used both when the app resumes and after the first page. Whether notifications are available
    // is checked on each call, and a failure for one type does not keep the others from being
    // cancelled.
    const cancelNotifications = () => {
      if (!this.notification.isAvailable()) return;
      for (const type of SHOWN_NOTIFICATIONS) this.notification.cancelNotification(type).catch(ignoreError);
    };
    this.device.addOnResumeListener(cancelNotifications);
    const watchdog = new Watchdog();
    const channel = Container.get(Channel);
    this.firstPage.afterwards(() => watchdog.check());
    this.firstPage.afterwards(cancelNotifications);
    this.firstPage.afterwards(reportDeviceToAgent);
    // The preview of settings stores no data that the browser would have to keep.
    if (this.app.type !== 'LIVECONFIG') this.firstPage.afterwards(askToKeepData);
    this.firstPage.afterwards(() => this.model.deleteOldApplicationDBs().catch(ignoreError));
    // Applies the settings that are known now. The listener further down repeats this after each
    // change.
    applySettings();
    // Catches its own errors, because the events do not wait for the result and a failed backup
    // must not end as an unhandled rejection.
    const writeBackup = () => writeBackupFile().catch(ignoreError);
    this.model.tourStateChangedEvent.add(writeBackup);
    this.model.bluetoothChangedEvent.add(writeBackup);
    followRegistration();
    followBox();
    followInputLanguage();
    Container.get(Cursor).initialize();
    Container.get(Mediator).initialize();
    blockInputWhileBusy();

    const startup = this.router.routeTo('startup');
    // A missing route is reported but does not stop the start: the remaining listeners are still
    // added, and the last line has nothing to wait for.
    if (!startup) this.log('_initialize', 'Failed to load startup route.');
    new StepTimeouts();
    // The listeners for pushes are added before the channel starts, so that none of its first
    // messages is missed.
    this.firstPage.afterwards(() => {
      followPushes(this);
      channel.initialize(deviceType);
      channel.start();
    });
    this.firstPage.afterwards(() => Container.get(DriveTime).start());
    const deviceState = watchDeviceState();
    this.mdSettings.addListener(() => {
      watchdog.check();
      deviceState.check();
      applySettings();
    });
    // Not every view model has `getMissingData`. Without it, the start counts as finished at once.
    await startup?.viewmodel.getMissingData?.();
  }

  private addRoutes(): void {
    const routes = this.userPackage.getRegisteredRoutes();
    // A route may leave out its last two entries. They become empty objects here, so the router
    // does not receive undefined for them.
    for (const [name, description, workflow, settings, callParams = {}, moduleParams = {}] of routes)
      this.router.addRoute(name, description, { workflow, settings, callParams, moduleParams });
    if (routes.length === 0)
      this.log('_initializeRoutes', 'Configuration error: no routes found', 'MOXCNTRLSYNC');
  }

  /** Opens a screen when the device's own transponder is plugged in or removed. Some devices only work with it. */
  private followTransponder(): void {
    const transponder = Container.get(Transponder);
    // A device without a serial number never counts as right, even if the model has no number
    // either. Otherwise, two missing values would be equal.
    const isRight = () => {
      const { serialNumber } = transponder.getInfo();
      return !!serialNumber && serialNumber === this.model.getTransponderNo();
    };
    // Remembers the state at the start, so that only a later change opens the screen.
    let wasRight = isRight();
    const check = () => {
      // Reacts only when the answer flips. If the right transponder is removed, it changes from
      // true to false and the screen opens. If a foreign one is then plugged in, it stays false
      // and nothing happens.
      if (isRight() === wasRight) return;
      wasRight = !wasRight;
      // Opens the screen only after the code that raised the event has finished.
      setTimeout(() => this.router.routeTo('onTransponderChanged'));
      // `wasRight` already holds the new state here, so this applies to the loss of the
      // transponder and not to its return.
      if (!wasRight && this.mdSettings.getSettings('core.transponder.onDisable') === 'home')
        this.device.getIntoForeground().catch(ignoreError);
    };
    transponder.onInfoChanged(check);
    // The expected number can change as well as the plugged-in device, so both events lead to the
    // same comparison.
    this.model.transponderNoChangedEvent.add(check);
  }

  /**
   * Reports with the level CRITICAL, so it is meant for faults that keep the app from working,
   * such as missing routes.
   */
  private log(functionName: string, text: string, errorCode?: string): void {
    const module = 'application/application';
    this.reporting.report(ReportingLevel.CRITICAL, 'application', module, functionName, text, [], errorCode);
  }
}
