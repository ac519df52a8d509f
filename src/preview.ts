/** The app as a preview in the frame of a configuration tool. No package for phones has this script. */
import './main';
import { LiveConfig as LiveConfigService } from './application/liveConfig/liveConfig';
import { LiveConfig } from './contracts/liveConfig';
import { Container } from './core/dependencyInjection';

Container.provide(LiveConfig, () => Container.get(LiveConfigService));
