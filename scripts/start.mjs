/** Builds the app and serves it together with the development back-end. */
import { installMissing } from './install.mjs';

installMissing();
const { buildApp } = await import('./bundle.mjs');
const { serveApp } = await import('./serve.mjs');
await buildApp();
const { url } = await serveApp();
console.log(`The driver app runs on ${url}`);
