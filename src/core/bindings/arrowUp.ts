import { keyBinding } from './handlers';

export const arrowUp = keyBinding(38);
