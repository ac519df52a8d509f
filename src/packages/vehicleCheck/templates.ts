/// <reference types="vite/types/importMeta.d.ts" />
import { registerTemplate } from '../../core/userPackage';

/** All files of the folder, by path. */
const files = import.meta.glob<string>('./modules/**/*.html', {
  query: '?raw',
  import: 'default',
  eager: true,
});

/** Registers each template under its path without the ending, such as "modules/menu". */
export function registerTemplates(): void {
  for (const [path, markup] of Object.entries(files))
    registerTemplate(path.replace(/^\.\/|\.html$/g, ''), markup);
}
