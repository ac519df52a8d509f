/*
 * Repeats a route at a configured interval while airplane mode is on, and routes once more with
 * the state false when it ends. The running timer is the only state.
 */
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { type LongTimer, startLongInterval } from '../../core/longTimer';
import { Router } from '../../core/router';
import { MdSettings } from '../../masterData/mdSettings';

const MINUTE = 60_000;

/** Reminds the driver that the device is not reachable. */
@Service()
export class AirplaneMode {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Router) private readonly router!: Router;

  private reminder?: LongTimer;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  onAirplaneModeChanged(enabled: boolean | null): void {
    const minutes = this.mdSettings.getSettings('core.radio.intervalForAlertPopUp');
    const route = (state: boolean) => this.router.routeTo('onAirplaneModeChanged', { state });
    // Without a running timer, the end of airplane mode is not reported. Null counts as off.
    if (!enabled && this.reminder) {
      this.reminder.cancel();
      this.reminder = undefined;
      route(false);
    } else if (enabled && !this.reminder && minutes > 0) {
      // A setting of 5 gives 300,000 ms. A second "on" event keeps the running timer.
      this.reminder = startLongInterval(() => route(true), minutes * MINUTE);
    }
  }
}
