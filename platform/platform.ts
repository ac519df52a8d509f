/** The platform script: joins the plugins that are there into `mox.platform`. */
import { mox } from '../src/contracts/mox';
import { createPlatform } from './createPlatform';

mox.platform = createPlatform(mox.bridge);
