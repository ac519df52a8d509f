import type { Observable } from 'knockout';
import type { MasterDataEntry } from '../../masterData/mdArrayManager';

/** An entry of a list, or what the driver typed instead. */
export type Selected = MasterDataEntry | string | null | undefined;
export type Selection = Observable<Selected>;

/** A member of what is selected; undefined for a typed text. */
export const read = (selected: Selected, key: string): unknown =>
  typeof selected === 'object' ? selected?.[key] : undefined;
