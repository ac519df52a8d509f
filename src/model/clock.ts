import { AppInfo } from '../core/appInfo';
import { moment } from '../core/date';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { Router } from '../core/router';
import { Signal } from '../core/signal';

/** The time of day, for all that goes by it. */
@Service()
export class Clock {
  @Inject(() => AppInfo) private readonly app!: AppInfo;
  @Inject(() => Router) private readonly router!: Router;

  /** The minute has changed. */
  readonly timeChangedEvent = new Signal();
  currentDateTime = moment();

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** Every second. */
  onClock(): void {
    const now = moment();
    const hasMinuteChanged = !now.isSame(this.currentDateTime, 'minute');
    this.currentDateTime = now;
    if (!hasMinuteChanged) return;
    this.timeChangedEvent.dispatch();
    if (now.isBefore(this.app.buildTime)) this.router.routeTo('timeValidityCheck');
  }
}
