import type { Observable } from 'knockout';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';

/** A selected entry of a list, or the text that the driver has typed instead. */
export type Selected = MasterDataEntry | string | null | undefined;
export type Selection = Observable<Selected>;

/** Returns a member of the selected entry, or undefined for a typed text. */
export const read = (selected: Selected, key: string): unknown =>
  typeof selected === 'object' ? selected?.[key] : undefined;
