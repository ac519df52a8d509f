/** Builds the app and serves it together with the development back-end. */
import './build.mjs';

const { serveApp } = await import('./serve.mjs');
const { url } = await serveApp();
console.log(`The driver app runs on ${url}`);
