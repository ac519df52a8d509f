/** The effects of a chosen result. */
export interface ResultEffects {
  lockDevice: boolean;
  lockDeviceReasonText: string;
  unregisterUser: boolean;
}

/** A result that the signer can choose, as the catalogue stores it. */
export interface ResultValue {
  value: string;
  /** Expressions that return the keys of texts. A result with a hint can only be chosen if a defect was recorded. */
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

/** Returns the results that a check list offers, or none if the list only has a default result. */
export const offeredValues = (stored: unknown): ResultValue[] =>
  Array.isArray(stored) && stored[0]?.value ? stored : [];

/** Returns the result that is used if the signer chooses none. */
export function defaultValue(stored: unknown): string | undefined {
  const first = Array.isArray(stored) ? stored[0] : stored;
  return first?.value || first;
}
