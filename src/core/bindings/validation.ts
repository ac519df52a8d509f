import type { BindingContext, Observable } from 'knockout';
import type { BaseVm } from '../../contracts/baseVm';
import { onRemoval } from './lifetime';

export type Mark = 'ok' | 'notOk' | 'noCheck';

export function showMark(element: Element, mark: Mark): void {
  element.classList.toggle('data-valid', mark === 'ok');
  element.classList.toggle('data-invalid', mark === 'notOk');
}

/** As long as the element is there, its view step counts as valid only while the element is. */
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
