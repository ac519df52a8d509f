import { JSONProperty } from '../../core/json';
import { ComObject } from './comObject';
import { cloned, copyOf } from './copy';
import { ReasonCode } from './reasonCode';

/** Who holds a consignment, and who held it before. */
export class TrackingStatus {
  value = '';
  text = '';
  /** As the back-end gives it. */
  dateTime: string | null = null;
  @JSONProperty(ComObject) currentComObj = new ComObject();
  @JSONProperty(ComObject) previousComObj = new ComObject();
  @JSONProperty([ReasonCode]) reasonCode: ReasonCode[] = [];

  clone(): this {
    return copyOf(this, { currentComObj: cloned, previousComObj: cloned, reasonCode: cloned });
  }
}
