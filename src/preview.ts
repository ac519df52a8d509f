/** Starts the app as a preview in the frame of a configuration tool. Packages for phones do not contain this script. */
import './main';
import { LiveConfig as LiveConfigService } from './application/liveConfig/liveConfig';
import { LiveConfig } from './contracts/liveConfig';
import { Container } from './core/dependencyInjection';

Container.provide(LiveConfig, () => Container.get(LiveConfigService));
