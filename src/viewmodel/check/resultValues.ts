/** What the choice of a result brings about. */
export interface ResultEffects {
  lockDevice: boolean;
  lockDeviceReasonText: string;
  unregisterUser: boolean;
}

/** A result that the signer can choose, as the catalogue stores it. */
export interface ResultValue {
  value: string;
  /** Expressions that give the keys of texts. One with a hint needs a defect. */
  translation?: string;
  hint?: string;
  flags?: Partial<ResultEffects>;
  '.flags'?: Partial<ResultEffects>;
}

export const noEffects = (): ResultEffects => ({
  lockDevice: false,
  lockDeviceReasonText: '',
  unregisterUser: false,
});

export function effectsOf(values: readonly ResultValue[], chosen: string): ResultEffects {
  const entry = values.find(({ value }) => value === chosen);
  return { ...noEffects(), ...(entry?.['.flags'] ?? entry?.flags) };
}

/** The results that a list offers; none when it only names what counts without a choice. */
export const offeredValues = (stored: unknown): ResultValue[] =>
  Array.isArray(stored) && stored[0]?.value ? stored : [];

/** What counts when the signer chooses nothing. */
export function defaultValue(stored: unknown): string | undefined {
  const first = Array.isArray(stored) ? stored[0] : stored;
  return first?.value || first;
}
