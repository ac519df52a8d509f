import type { PluginFactory } from '../bridge';
import { type CodeReaderOptions, openCodeReader } from './codeReader';

/** A browser has no scanner engine: codes are read by the camera, or typed. */
export const scanner: PluginFactory = (emit) => ({
  getLibVersion: () => ({ version: '' }),
  isSupported: () => ({ supported: false }),
  isReady: () => ({ ready: false }),
  startCameraScanner: async (options: CodeReaderOptions) => emit('scan', await openCodeReader(options)),
});
