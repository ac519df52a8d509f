import type { BindingHandler } from 'knockout';
import { callOnOwner } from './markupExtensions';

/** Calls a function once, when the element is bound. */
export const execute: BindingHandler = {
  preprocess: callOnOwner,
  init(_element, valueAccessor) {
    setTimeout(() => valueAccessor()());
  },
};
