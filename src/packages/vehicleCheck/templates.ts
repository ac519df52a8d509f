/// <reference types="vite/types/importMeta.d.ts" />
import { registerPages, registerSharedTemplates } from '../shared/templates';

const files = import.meta.glob<string>('./modules/*.html', { query: '?raw', import: 'default', eager: true });

/** All pages of the edition. */
export function registerTemplates(): void {
  registerSharedTemplates();
  registerPages(files);
}
