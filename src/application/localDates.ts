import { observable } from 'knockout';
import { LanguageModule } from '../contracts/languageModule';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { FirstPage } from '../core/firstPage';
import { Device } from '../device/device';

/**
 * Shows every date in the current time zone and language, whenever it was created. Texts on open pages follow if either
 * changes. Only dates in UTC stay in UTC, because the device stores and sends dates in this form.
 */
export function showLocalDates(): void {
  /**
   * The time zone that the device has reported. If it is empty, the zone of the web view applies. Reading that takes a
   * while the first time, so it is read after the first page, before anything has to wait for it.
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
