/** Waits until the app is served, and checks that the files of its page exist. */
import { setTimeout as wait } from 'node:timers/promises';

const [, , url] = process.argv;
const end = Date.now() + 300_000;

async function fetchPage() {
  while (Date.now() < end) {
    // A refused connection rejects, so it is turned into undefined and, like an error status, only
    // leads to another try after 200 ms.
    const response = await fetch(url).catch(() => undefined);
    if (response?.ok) return response.text();
    await wait(200);
  }
  throw new Error('The app was not served within five minutes');
}

/**
 * The pattern takes double-quoted paths only. They are appended to the address below, so 'app.js'
 * is requested as `${url}/app.js`.
 */
const loaded = [...(await fetchPage()).matchAll(/<(?:script|link)\b[^>]* (?:src|href)="([^"]+)"/g)];
const names = loaded.map(([, name]) => name);
if (!names.includes('app.js')) throw new Error('The page does not load the app');
for (const name of names) {
  const { status } = await fetch(`${url}/${name}`);
  if (status !== 200) throw new Error(`${name}: ${status}`);
}
console.log(`The app is served: ${names.join(', ')}`);
