import type { PluginFactory } from '../bridge';
import { type CodeReaderOptions, openCodeReader } from './codeReader';

/** Reads codes with the camera, or lets the user type them, because a browser has no scanner engine. */
export const scanner: PluginFactory = (emit) => ({
  getLibVersion: () => ({ version: '' }),
  isSupported: () => ({ supported: false }),
  isReady: () => ({ ready: false }),
  startCameraScanner: async (options: CodeReaderOptions) => emit('scan', await openCodeReader(options)),
});
