/// <reference types="vite/types/importMeta.d.ts" />
import { registerTemplate } from '../../core/userPackage';

const files = import.meta.glob<string>('./modules/*.html', { query: '?raw', import: 'default', eager: true });

/** Registers each template under its path without the ending, such as "modules/menu". */
export function registerPages(pages: Readonly<Record<string, string>>): void {
  for (const [path, markup] of Object.entries(pages))
    registerTemplate(path.replace(/^\.\/|\.html$/g, ''), markup);
}

export const registerSharedTemplates = (): void => registerPages(files);
