import { installMissing } from './install.mjs';

installMissing();
const { buildApp } = await import('./bundle.mjs');
await buildApp();
