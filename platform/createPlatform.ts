import type { Bridge } from './bridge';
import { textToSpeech } from './browser/textToSpeech';
import type { Platform } from './plugins';
import { wrappers } from './wrappers';

/** Only what JSON can hold reaches the native side of iOS. */
function copyArguments(bridge: Bridge): void {
  const callNative = bridge.nativeCall;
  bridge.nativeCall = (plugin, operation, args, callback) => {
    let copy = args;
    try {
      if (args) copy = JSON.parse(JSON.stringify(args));
    } catch {
      // The native side gets the record itself.
    }
    return callNative(plugin, operation, copy, callback);
  };
}

/** Asks once which plugins are there; one that comes later stays out of use until the next start. */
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
