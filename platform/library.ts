/** The first script of the page. It adds functions that old web views lack, and creates the bridge to the plugins. */
import './polyfills';
import { mox } from '../src/contracts/mox';
import { createBridge } from './bridge';

mox.bridge ??= createBridge();
