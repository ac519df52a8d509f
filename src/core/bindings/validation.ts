import type { BindingContext, Observable } from 'knockout';
import type { BaseVm } from '../../contracts/baseVm';
import { onRemoval } from './lifetime';

export type Mark = 'ok' | 'notOk' | 'noCheck';

export function showMark(element: Element, mark: Mark): void {
  element.classList.toggle('data-valid', mark === 'ok');
  element.classList.toggle('data-invalid', mark === 'notOk');
}

/**
 * Makes the validity of the page depend on this element, until the element is removed.
 *
 * @param flagName the name of the element's validity in the step data
 */
export function joinValidation(
  element: Element,
  { $root }: BindingContext,
  isValid: Observable<boolean>,
  flagName?: string,
): void {
  const { validationObservables, validFlags } = ($root as BaseVm).getViewStepData(element);
  if (!validationObservables) return;
  validationObservables.push(isValid);
  if (flagName && validFlags) validFlags[flagName] = isValid;
  onRemoval(element, () => {
    validationObservables.remove(isValid);
    if (flagName && validFlags?.[flagName] === isValid) delete validFlags[flagName];
  });
}
