import { JSONProperty } from '../../core/json';
import { ComObject } from './comObject';
import { cloned, copyOf } from './copy';
import { ReasonCode } from './reasonCode';

/** The addressee who has a consignment, and the one who had it before. */
export class TrackingStatus {
  value = '';
  text = '';
  /** As the back-end sends it. */
  dateTime: string | null = null;
  @JSONProperty(ComObject) currentComObj = new ComObject();
  @JSONProperty(ComObject) previousComObj = new ComObject();
  @JSONProperty([ReasonCode]) reasonCode: ReasonCode[] = [];

  clone(): this {
    return copyOf(this, { currentComObj: cloned, previousComObj: cloned, reasonCode: cloned });
  }
}
