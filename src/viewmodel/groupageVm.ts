import { observable } from 'knockout';

/** The tours and stops that a module works on. This edition has none, so nothing is ever selected or in process. */
export class GroupageVm {
  /** Names what is being processed; it goes along to the modules that are opened from here. */
  readonly processingRef?: unknown;
  /** What is selected in the list. */
  readonly activeData = observable<object | undefined>();

  destroy(): void {}
}
