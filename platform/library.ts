/** The library script, the first of the page: what the others build on. */
import './polyfills';
import { mox } from '../src/contracts/mox';
import { createBridge } from './bridge';

mox.bridge ??= createBridge();
