import { AppInfo } from '../core/appInfo';
import { Container, Inject } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Device } from '../device/device';
import { Mdm } from '../device/mdm';
import { MdSettings } from '../masterData/mdSettings';

const SHORTEST_PERIOD = 10;
const MARGIN = 5;

/** Lets the agent restart the app if it no longer responds. */
export class Watchdog {
  @Inject(() => AppInfo) private readonly app!: AppInfo;
  @Inject(() => Device) private readonly device!: Device;
  @Inject(() => Mdm) private readonly mdm!: Mdm;
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;

  private isDebugging = false;
  private timer?: ReturnType<typeof setInterval>;
  private lastTimeout = 0;

  constructor() {
    Container.fillInjectionsOf(this);
    this.device.onDebuggingModeEnabledChanged((enabled) => {
      this.isDebugging = enabled;
      this.check();
    });
    this.mdm.onStateChanged(() => this.check());
  }

  check(): void {
    const { timeout, triggerPeriod } = this.mdSettings.getGroup('core.watchdog');
    const isOn =
      triggerPeriod >= SHORTEST_PERIOD &&
      timeout > triggerPeriod + MARGIN &&
      !this.app.debug &&
      !this.isDebugging &&
      this.mdm.isInstalled();
    if (!isOn) this.stop();
    else if (!this.timer || timeout !== this.lastTimeout) {
      clearInterval(this.timer);
      this.lastTimeout = timeout;
      this.mdm.startWatchdog(timeout).catch(ignoreError);
      this.timer = setInterval(() => this.mdm.kickWatchdog().catch(ignoreError), triggerPeriod * 1000);
    }
  }

  private stop(): void {
    if (!this.timer) return;
    clearInterval(this.timer);
    this.timer = undefined;
    this.mdm.stopWatchdog().catch(ignoreError);
  }
}
