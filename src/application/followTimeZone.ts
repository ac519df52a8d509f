import { observable } from 'knockout';
import { LanguageModule } from '../contracts/languageModule';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { FirstPage } from '../core/firstPage';
import { Device } from '../device/device';

/**
 * Shows every date in the current time zone and language, even if the date was created before they changed. Open pages
 * are updated when they change. Dates in UTC stay in UTC, because the device stores and sends dates in this form.
 */
export function followTimeZone(): void {
  /**
   * The time zone that the device has reported. If it is empty, the zone of the web view applies. The first call that
   * reads the zone of the web view is slow, so it is made after the first page, before a date is needed.
   */
  const reportedZone = observable('');
  const getZone = () => reportedZone() || moment.tz.guess();
  Container.get(FirstPage).afterwards(getZone);
  const languageChanges = observable(0);
  Container.get(Device).onTimeZoneChanged((zone) => {
    reportedZone(zone ?? '');
    moment.tz.setDefault(getZone());
  });
  Container.get(LanguageModule).addListener(() => languageChanges(languageChanges.peek() + 1));

  const { format } = moment.fn;
  moment.fn.format = function (this: moment.Moment, ...args: [string?]) {
    languageChanges();
    const zone = getZone();
    const stays = this.tz() === zone || (this.isUtc() && !this.tz());
    const shown = stays ? this.clone() : this.clone().tz(zone);
    return format.apply(shown.locale(moment.locale()), args);
  };
}
