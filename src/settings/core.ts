import { reporting } from './core/reporting';

export const core = {
  reporting,
};
