/// <reference types="vite/types/importMeta.d.ts" />
import { registerPages } from '../shared/templates';

const files = import.meta.glob<string>('./modules/*.html', { query: '?raw', import: 'default', eager: true });

/** The pages of the vehicle check. */
export const registerTemplates = (): void => registerPages(files);
