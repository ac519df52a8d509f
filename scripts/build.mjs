/** Builds the app into dist/. */
import { rm } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { installMissing } from './install.mjs';
import { warnOfLittleMemory } from './memory.mjs';

installMissing();
warnOfLittleMemory('The build', 0.9);
/**
 * A static import would be evaluated before installMissing() runs, so this module is loaded
 * dynamically after it.
 */
const { buildApp } = await import('./bundle.mjs');
const dist = fileURLToPath(new URL('../dist', import.meta.url));
await rm(dist, { recursive: true, force: true });
await buildApp(dist);
