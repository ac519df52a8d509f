import type { Bridge } from './bridge';
import { textToSpeech } from './browser/textToSpeech';
import type { Platform } from './plugins';
import { wrappers } from './wrappers';

/**
 * Converts the arguments of all calls to JSON and back, because the native side of iOS only accepts what JSON can
 * contain.
 */
function copyArguments(bridge: Bridge): void {
  const callNative = bridge.nativeCall;
  bridge.nativeCall = (plugin, operation, args, callback) => {
    let copy = args;
    try {
      if (args) copy = JSON.parse(JSON.stringify(args));
    } catch {
      // If the record cannot be converted, the native side gets the record itself.
    }
    return callNative(plugin, operation, copy, callback);
  };
}

/** Creates the platform object. A plugin that becomes available later is only used after the next start. */
export function createPlatform(bridge: Bridge): Platform {
  const platform: Record<string, unknown> = {};
  for (const [entry, Wrapper] of Object.entries(wrappers)) {
    platform[entry] = Wrapper.isAvailable(bridge) ? new Wrapper(bridge.getPlugin(Wrapper.native)) : undefined;
  }
  const speech = bridge.getPlugin(wrappers.textToSpeech.native, { web: textToSpeech });
  platform.textToSpeech = new wrappers.textToSpeech(speech);
  if (bridge.platform === 'ios') copyArguments(bridge);
  return platform as unknown as Platform;
}
