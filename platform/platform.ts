/** The platform script. It creates `mox.platform`, which contains all available plugins. */
import { mox } from '../src/contracts/mox';
import { createPlatform } from './createPlatform';

mox.platform = createPlatform(mox.bridge);
