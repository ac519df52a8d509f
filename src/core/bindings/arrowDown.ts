import { keyBinding } from './handlers';

export const arrowDown = keyBinding(40);
