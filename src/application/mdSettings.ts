import { Container, Service } from '../core/dependencyInjection';
import { Signal } from '../core/signal';
import { defaultSettings } from '../settings/defaultSettings';
import { findSetting, type SettingsTree } from './settingsTree';

/** The type of a default by its path; "unknown" where the defaults have nothing. */
type DefaultAt<Tree, Path extends string> = Path extends `${infer Name}.${infer Rest}`
  ? Name extends keyof Tree
    ? DefaultAt<Tree[Name], Rest>
    : unknown
  : Path extends keyof Tree
    ? Tree[Path]
    : unknown;

/** The settings of the whole app, one tree: the defaults with the configuration in effect merged over them. */
@Service()
export class MdSettings {
  private readonly changed = new Signal();
  private effective: SettingsTree = defaultSettings;
  private configuration: SettingsTree = {};

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /**
   * The value at a dotted path, the whole tree without one. Its type is that of its default, or the one that the
   * caller names. Copy a value before you change it.
   *
   * @param serverPartOnly leaves the defaults out
   */
  getSettings<Path extends string>(
    path: Path,
    serverPartOnly?: boolean,
  ): DefaultAt<typeof defaultSettings, Path>;
  getSettings<T = SettingsTree>(path?: string, serverPartOnly?: boolean): T;
  getSettings(path: unknown = '', serverPartOnly = false): unknown {
    if (typeof path !== 'string') return null;
    const tree = serverPartOnly ? this.configuration : this.effective;
    return path ? findSetting(tree, path) : tree;
  }

  /** The listener is called after every change of the tree, whatever changed. */
  addListener(listener: () => void, context?: unknown): void {
    this.changed.add(listener, context);
  }

  removeListener(listener: () => void, context?: unknown): void {
    this.changed.remove(listener, context);
  }
}
