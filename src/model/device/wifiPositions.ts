/*
 * Turns changes of the wifi connection into positions for GeoModule. A new access point is first
 * looked up in a map in memory; if that holds no position, a delayed request asks the back-end,
 * after reporting the device's own position if there is one. Because the answer can arrive after
 * the connection has changed, lastWifi is compared again before a position is put. Losing the
 * connection withdraws the position by putting null.
 */
import type { WifiConnection } from '../../../platform/plugins';
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { WebServiceError } from '../../core/errors';
import { ignoreError } from '../../core/ignoreError';
import { ReportingLevel } from '../../device/reporting';
import { MdSettings } from '../../masterData/mdSettings';
import type { GeoPosition } from '../data/geoPosition';
import { logModel } from '../modelLog';
import { GeoModule } from '../positions/geoModule';
import { WebService } from '../webservice/webservice';

const LOOKUP_DELAY = 1000;

/** Indoors, uses the position of the access point with which the device is connected. Access points do not move. */
@Service()
export class WifiPositions {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => GeoModule) private readonly geoModule!: GeoModule;
  @Inject(() => WebService) private readonly webService!: WebService;

  private lastWifi = { state: 'unknown', bssid: '' };
  /** The positions of access points. Null if a position is not known yet. */
  private readonly accessPoints = new Map<string, GeoPosition | null>();
  private accessPointPositionLocked = false;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  onWifiConnectionChanged({ state, bssid }: Pick<WifiConnection, 'state' | 'bssid'>): void {
    if (!this.mdSettings.getSettings('core.geo.enableWifiAccessPointPositions')) return;
    const last = this.lastWifi;
    // A connection without a bssid is neither a new access point nor a disconnect. Once the bssid
    // is reported, it differs from the empty one in lastWifi and is handled then.
    const isConnected = state === 'connected' && !!bssid;
    if (state !== 'connected' && last.state === 'connected') {
      this.logWifiPosition('putWifiPosition(null) wifi disconnect');
      this.geoModule.putWifiPosition(null);
    }
    if (isConnected && (last.state !== 'connected' || last.bssid !== bssid)) {
      const known = this.accessPoints.get(bssid);
      const ownPosition = known ? null : this.geoModule.currentPosition(true);
      if (known) this.geoModule.putWifiPosition(known);
      else if (!ownPosition && this.accessPoints.has(bssid)) return;
      else {
        // Remembered before the back-end answers, so the next connection to this access point uses
        // it without a lookup.
        if (ownPosition) this.accessPoints.set(bssid, ownPosition);
        setTimeout(() => this.lookUpAccessPoint(bssid, ownPosition).catch(ignoreError), LOOKUP_DELAY);
      }
    }
    this.lastWifi = { state, bssid };
  }

  /**
   * If the device knows its own position, sends it to the back-end as the position of the access point. Then asks the
   * back-end for the position of the access point.
   */
  private async lookUpAccessPoint(bssid: string, ownPosition: GeoPosition | null): Promise<void> {
    // Only one lookup runs at a time. One that comes due meanwhile is dropped, not queued.
    if (this.accessPointPositionLocked) return;
    this.accessPointPositionLocked = true;
    const isStillConnected = () => this.lastWifi.state === 'connected' && this.lastWifi.bssid === bssid;
    try {
      if (ownPosition) {
        this.logWifiPosition('setAccessPointGeoPosition', ['curGeoPos', ownPosition]);
        // A failed report must not prevent the question below.
        await this.webService.setAccessPointGeoPosition(bssid, ownPosition).catch(() => undefined);
      }
      const position = await this.webService.getGeoPositionByAccessPoint(bssid);
      this.logWifiPosition('putWifiPosition', ['result', position]);
      // Keeps a position that the device measured itself. Otherwise the answer is stored even if
      // it is null, which stops repeated requests. A failed request does not get here, so the
      // access point stays unlisted and is asked for again at a later connection.
      if (!this.accessPoints.get(bssid)) this.accessPoints.set(bssid, position);
      if (isStillConnected()) this.geoModule.putWifiPosition(position);
    } catch (error) {
      if (!(error instanceof WebServiceError)) throw error;
      this.logWifiPosition('putWifiPosition(null), webreq failed');
      // After a change to another access point, null would wipe out the position of the new one.
      if (isStillConnected()) this.geoModule.putWifiPosition(null);
    } finally {
      // Also reached when an error is thrown again; otherwise no later lookup could run.
      this.accessPointPositionLocked = false;
    }
  }

  private logWifiPosition(text: string, values: [string, unknown] | [] = []): void {
    logModel('_onWifiConnectionChanged', text, 'geo', values, ReportingLevel.BELOW_NORMAL);
  }
}
