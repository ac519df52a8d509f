import { moment } from '../../core/date';
import { whileBusy } from '../../core/whileBusy';
import type { LogValue } from '../../device/logRecord';
import { ReportingLevel } from '../../device/reporting';
import type { Model } from '../model';
import { OnlineTaskCategory } from '../sending/onlineTaskCategory';

/** How batteries, networks and memory of the device have fared. */
export const deviceStatistics = {
  sendDeviceStats(sync?: boolean): Promise<void> {
    return whileBusy(sync, () =>
      this._tryUntilDone(OnlineTaskCategory.CATEGORY_DEVICESTATS, undefined, () => this._sendDeviceStats(), {
        replace: true,
      }),
    );
  },

  /** What was sent is deleted here. */
  async _sendDeviceStats(): Promise<void> {
    const report = (level: ReportingLevel, text: string, value: LogValue) =>
      this.reporting.report(
        level,
        ['application', 'communication'],
        'application/application',
        '_sendDeviceStats',
        text,
        value,
      );
    const { IMPORTANT, NORMAL } = ReportingLevel;
    const entries = await this.reporting.getStatEntries().catch((error) => {
      report(IMPORTANT, 'query device stats database error', ['error', error]);
      throw error;
    });
    await this.webService.sendDeviceStats(this.registration.getDeviceId(), moment(), entries);
    await this.reporting.deleteStatEntries(entries.map(({ id }) => id)).then(
      (count) => report(NORMAL, 'querying and deleting device stats successful', ['count', count]),
      (error) => report(IMPORTANT, 'delete device stats database error', ['error', error]),
    );
  },
} satisfies ThisType<Model>;
