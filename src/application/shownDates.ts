import { observable } from 'knockout';
import { LanguageModule } from '../contracts/languageModule';
import { moment } from '../core/date';
import { Container } from '../core/dependencyInjection';
import { FirstPage } from '../core/firstPage';
import { Device } from '../device/device';

/**
 * Every date is written in the time zone and the language of the moment, whenever it was made; texts on open pages
 * follow a change of either. Only a date in UTC stays there: what the device stores and sends is written that way.
 */
export function showDatesAsOfNow(): void {
  /** Empty: that of the web view, which takes a while to ask for. No page and no signature waits for it. */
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
