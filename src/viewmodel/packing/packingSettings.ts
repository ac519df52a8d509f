import { evaluateSetting } from '../../core/settingsExpression';
import type { PackingEntry as PackingKind } from '../../masterData/mdPacking';
import type { ParentTask } from '../../model/data/groupage/taskTypes';
import { isLoadingCheckpoint } from '../../model/utils/groupage';
import type { PackingVm } from '../packingVm';
import type { PackingEntry } from './row';

/** The settings for the exchange at a checkpoint. */
export interface CheckpointSettings {
  checkpoint?: string;
  useAcceptedDeliver?: string;
  limitInputValue?: string;
  limitFirstColumnInputValue?: string;
  differenceReasonCodes?: string;
  allowedPackingList?: string;
  noPackingDiff?: string;
  noPackingDiffActivatedPalletsStorageRoom?: string;
  prefillData?: { deliver?: string; return?: string; acceptedDeliver?: string };
  useOnlyPackingMasterData?: boolean;
  chooseNewPackingFromList?: boolean;
  addOnlyNewPackingFromList?: boolean;
  sortByMasterData?: boolean;
  showReturnsPacking?: boolean;
  empties?: boolean;
  exchangeOnly?: boolean;
  useConversePackingData?: boolean;
  useConverseCheckRules?: boolean;
  palletsStorageRoom?: boolean;
  editOnlyDifferences?: boolean;
  valuesForPackingDiffWithAccepted?: string;
  maxNumberOfDifferenceReasonCodes?: number;
  scanCompareValue?: string;
  firstColumnEdit?: boolean;
  defaultPackingStatus?: boolean;
  processingLevel?: string;
  collection?: boolean;
}

/** In lists of the settings, this word includes everything from the master data. A "-" before a name excludes it. */
const MASTER_DATA = 'MASTER_DATA';

/** Returns the entries that a list of the settings names. If several have the same name, only the first is added. */
export function chooseListed<T>(names: unknown, all: readonly T[], find: (name: string) => T[]): T[] {
  const list: string[] = Array.isArray(names) ? names : [MASTER_DATA];
  const findAll = (found: string[], most?: number) =>
    ([] as T[]).concat(...found.map((name) => find(name).slice(0, most)));
  const excluded = findAll(list.filter((name) => name.startsWith('-')).map((name) => name.slice(1)));
  const named = list.filter((name) => name !== MASTER_DATA && !name.startsWith('-'));
  const added = findAll(named, 1);
  return list.includes(MASTER_DATA) ? [...all.filter((entry) => !excluded.includes(entry)), ...added] : added;
}

/** The settings of the checkpoint, and the kinds of packing that they allow. */
export const settings = {
  /** Evaluates an expression of the checkpoint's settings. If the expression fails, this is logged. */
  _evaluate(
    text: string | undefined,
    inputs: Record<string, unknown>,
    functionName: string,
    fault: string,
    fallback?: unknown,
    // biome-ignore lint/suspicious/noExplicitAny: only the caller knows the type of the result
  ): any {
    if (!text) return undefined;
    const reader = { tags: 'application', module: 'viewmodel/packingVm', functionName, fault };
    return evaluateSetting(text, inputs, reader, fallback);
  },

  /** Chooses the settings by the checkpoint of the first item. */
  setCheckpointSettings(items: readonly ParentTask[]): CheckpointSettings | false {
    const [first] = items;
    if (!first) return false;
    const { checkpoint } = first;
    const all = this.baseVm.settings() ?? {};
    // These settings are set first, because the expressions below may read them.
    this.checkpointSettings = { ...all[checkpoint], checkpoint };
    for (const name of ['useAcceptedDeliver', 'limitInputValue'] as const) {
      const kept = this[name]();
      const text = this.checkpointSettings[name];
      this[name](this._evaluate(text, { self: this }, 'setCheckpointSettings', `${name} Syntax`, kept));
    }
    this.checkNoPackingDiff();
    this.checkNoPackingDiffActivatedPalletsStorageRoom();
    return this.checkpointSettings;
  },

  isCheckpointLoading(checkpoint: string): boolean {
    return isLoadingCheckpoint(checkpoint);
  },

  /** Whether load carriers are given first and then taken back. */
  _givesFirstAt(checkpoint = ''): boolean {
    return isLoadingCheckpoint(checkpoint) === !!this.checkpointSettings.useConversePackingData;
  },

  _givesFirstFor(entry: PackingEntry): boolean {
    return this._givesFirstAt(entry.data().checkpoint);
  },

  /** Returns the kinds of packing that may be exchanged. */
  getPackingFromMasterDataAndConfig(): PackingKind[] {
    const kinds = this.baseVm.groupage.getPacking() as PackingKind[];
    const inputs = { self: this, item: this.activePackingData() };
    const names = this._evaluate(
      this.checkpointSettings.allowedPackingList,
      inputs,
      'getPackingFromMasterDataAndConfig',
      'allowedPackingList Syntax: ',
      [],
    );
    return chooseListed(names, kinds, (id) => kinds.filter((kind) => kind.id === id));
  },

  getMasterDataPackingAsList(): PackingKind[] {
    return this.mdPackingList;
  },

  checkPictureCapturing(text: string, entry: PackingEntry): boolean {
    if (!text) return false;
    const inputs = { self: this.baseVm, packingData: entry, item: entry.data() };
    return this._evaluate(text, inputs, 'checkPictureCapturing', 'imageCapture.eneble Syntax: ', false);
  },

  getImageRuleForPacking(text: string, entry: PackingEntry): string {
    if (!text) return '';
    const inputs = { self: this.baseVm, packingData: entry };
    return this._evaluate(text, inputs, 'checkPictureCapturing', 'imageCapture.imageRule Syntax: ', '');
  },
} satisfies ThisType<PackingVm>;
