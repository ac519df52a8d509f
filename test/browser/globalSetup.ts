/** Builds the app and starts a browser, once for all browser tests. */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import type { TestProject } from 'vitest/node';
import { buildApp } from '../../scripts/bundle.mjs';
import { getLaunchOptions } from './launchOptions';

declare module 'vitest' {
  interface ProvidedContext {
    appFolder: string;
    browserEndpoint: string;
  }
}

export default async function setUp(project: TestProject): Promise<() => Promise<void>> {
  const options = getLaunchOptions();
  // The app has a folder of its own here, because it may be running from the usual one.
  const appFolder = await mkdtemp(join(tmpdir(), 'app-under-test-'));
  const [browser] = await Promise.all([chromium.launchServer(options), buildApp(appFolder)]);
  project.provide('appFolder', appFolder);
  project.provide('browserEndpoint', browser.wsEndpoint());
  return async () => {
    await browser.close();
    await rm(appFolder, { recursive: true, force: true });
  };
}
