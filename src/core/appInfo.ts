import type { BaseConfig } from '../contracts/mox';
import { type DateTime, moment } from './date';
import { Service } from './dependencyInjection';

type Environment = BaseConfig['env'];

/** The edition and version of the running app, and when it was built. */
@Service()
export class AppInfo {
  type: Environment['type'] = 'ENTERPRISE';
  version = 'X.XX.XX';
  versionSuffix = '';
  /** When the app was built. If the clock of the device shows an earlier time, the clock is wrong. */
  buildTime: DateTime = moment();
  debug = false;
  /** Whether the app was built from a tagged version. */
  tagged = false;

  initialize(env: Environment): void {
    const { type, version, versionSuffix, buildTime, debug, tagged } = env;
    Object.assign(this, { type, version, versionSuffix, buildTime: moment(buildTime), debug, tagged });
  }
}
