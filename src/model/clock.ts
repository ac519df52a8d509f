import { AppInfo } from '../core/appInfo';
import { moment } from '../core/date';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { Router } from '../core/router';
import { Signal } from '../core/signal';

/** The current time, and an event for each new minute. */
@Service()
export class Clock {
  @Inject(() => AppInfo) private readonly app!: AppInfo;
  @Inject(() => Router) private readonly router!: Router;

  /** Dispatched when a new minute has begun. */
  readonly timeChangedEvent = new Signal();
  currentDateTime = moment();

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** Called every second. */
  onClock(): void {
    const now = moment();
    const hasMinuteChanged = !now.isSame(this.currentDateTime, 'minute');
    this.currentDateTime = now;
    if (!hasMinuteChanged) return;
    this.timeChangedEvent.dispatch();
    if (now.isBefore(this.app.buildTime)) this.router.routeTo('timeValidityCheck');
  }
}
