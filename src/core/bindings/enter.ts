/*
 * Calls the bound handler when Enter or Tab goes down.
 */
import { ENTER, keyBinding, TAB } from './handlers';

export const enter = keyBinding(ENTER, TAB);
