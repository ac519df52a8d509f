import type { Device } from '../contracts/device';
import type { Mdm } from '../contracts/mdm';
import type { SettingsRecord, SettingsRequests } from '../contracts/model';
import { getBaseConfig } from '../contracts/mox';
import { AppInfo } from '../core/appInfo';
import { moment } from '../core/date';
import { deepFreeze } from '../core/deepFreeze';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Signal } from '../core/signal';
import { File } from '../device/file';
import { Reporting, ReportingLevel } from '../device/reporting';
import { Store } from '../device/store';
import { defaultSettings } from '../settings/defaultSettings';
import { whenRead } from '../settings/forms/whenRead';
import type { MdElement } from './mdElement';
import { MdStorage } from './mdStorage';
import { parseMasterData } from './parseMasterData';
import { SettingsFiles } from './settingsFiles';
import {
  findSetting,
  isSettingsTree,
  mergeSettings,
  mergeWhenRead,
  replaceUnusable,
  type SettingsTree,
} from './settingsTree';

/** Marks a configuration that did not come from the back-end. */
const NO_VERSION = '0';

/** The type of a default by its path; "unknown" where the defaults have nothing. */
type DefaultAt<Tree, Path extends string> = Path extends `${infer Name}.${infer Rest}`
  ? Name extends keyof Tree
    ? DefaultAt<Tree[Name], Rest>
    : unknown
  : Path extends keyof Tree
    ? Tree[Path]
    : unknown;

/** A page that a development back-end serves names that as the default. */
function getDefaults(): SettingsTree {
  const { backendUrl, env } = getBaseConfig() ?? {};
  // Values are handed out by reference. Who writes into a default finds out in tests and debug builds.
  const keep = env?.debug === false ? <T>(module: T) => module : deepFreeze;
  const defaults = whenRead(Object.keys(defaultSettings), (name) =>
    keep(defaultSettings[name as keyof typeof defaultSettings]),
  );
  return backendUrl ? mergeWhenRead(defaults, { core: { backendCommunication: { backendUrl } } }) : defaults;
}

/** The settings of the whole app, one tree: the defaults with the configuration in effect merged over them. */
@Service()
export class MdSettings {
  @Inject(() => AppInfo) private readonly app!: AppInfo;
  @Inject(() => File) private readonly file!: File;
  @Inject(() => Store) private readonly store!: Store;

  readonly mergeSettings = mergeSettings;

  private readonly changed = new Signal();
  /** The listener is called after every change of the tree, whatever changed. */
  readonly addListener = this.changed.add;
  readonly removeListener = this.changed.remove;
  private readonly defaults = getDefaults();
  private effective = this.defaults;
  private configuration: SettingsTree = {};
  /** Lie over every configuration, stored or temporary. */
  private overrides?: SettingsTree;
  /** Paths of values that cannot be used. */
  private readonly unusable = new Set<string>();
  private readonly files: SettingsFiles;
  private model!: SettingsRequests;
  private device?: Device;
  private mdm?: Mdm;

  constructor() {
    Container.fillInjectionsOf(this);
    this.files = new SettingsFiles(this.file, () => !!this.mdm?.isInstalled());
  }

  /** Holds the stored configuration. The storage writes the log, which needs the settings: it cannot be injected. */
  private get element(): MdElement<SettingsTree> {
    return Container.get(MdStorage).getElement('settings');
  }

  /** Puts the stored configuration in effect, or that of a new settings file, or that of the store app. */
  async initialize(model: SettingsRequests, device: Device, mdm: Mdm): Promise<void> {
    Object.assign(this, { model, device, mdm });
    this.element.updateEvent.add(this.putInEffect, this);
    this.element.activationEvent.add(this.passOnActivated, this);
    await this.element.initialize();

    const isNothingStored = !this.element.getContent();
    if (this.app.type === 'EMULATOR') {
      if (isNothingStored) await this.storeWithoutVersion(await fetchCustomSettings());
      return;
    }
    const file = await this.files.readNew(isNothingStored);
    if (file) {
      await this.storeWithoutVersion(file.config);
      await this.files.markTakenOver(file);
    } else if (isNothingStored) {
      const config = this.store.isAvailable() && (await this.store.getSettings().catch(() => undefined));
      if (config) await this.storeWithoutVersion(config);
      else this.putInEffect();
    }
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

  /**
   * A group of settings. Where it cannot be used, or a group or a list in it, the default takes that place, as in
   * `getUsable`.
   */
  getGroup<Path extends string>(path: Path): DefaultAt<typeof defaultSettings, Path> {
    const group = this.getUsable(path, isSettingsTree);
    const report = this.reportUnusable.bind(this);
    return replaceUnusable(group, findSetting(this.defaults, path), path, report) as DefaultAt<
      typeof defaultSettings,
      Path
    >;
  }

  /**
   * A value that the app can work with. Any other counts as missing: the default takes its place, if that can be used,
   * and support learns of it.
   */
  getUsable<T>(path: string, isUsable: (value: unknown) => value is T): T | undefined {
    const value = this.getSettings<unknown>(path);
    if (isUsable(value)) return value;
    this.reportUnusable(path, value);
    const normal = findSetting(this.defaults, path);
    return isUsable(normal) ? normal : undefined;
  }

  /** Once for each configuration. */
  private reportUnusable(path: string, value: unknown): void {
    if (value === undefined || value === '' || this.unusable.has(path)) return;
    this.unusable.add(path);
    const text = `The setting ${path} cannot be used: ${JSON.stringify(value)}`;
    const { CRITICAL } = ReportingLevel;
    Container.get(Reporting).report(CRITICAL, 'application', 'masterData/mdSettings', 'reportUnusable', text);
  }

  /**
   * Master data that comes with the settings, or null. Throws when a text is no master data.
   *
   * @param type the name below "masterData"; "/" separates levels
   * @param contentType "text" gives texts as they are
   */
  getMasterData<T = unknown>(type: string, contentType: 'json' | 'text', serverPartOnly = false): T | null {
    const value = this.getSettings<unknown>(`masterData.${type.replace(/\//g, '.')}`, serverPartOnly) ?? null;
    return (contentType === 'json' && typeof value === 'string' ? parseMasterData(value) : value) as T | null;
  }

  /** The same as the app itself brings it, for a configuration that has none or none that can be read. */
  getDefaultMasterData(type: string): unknown {
    const value = findSetting(this.defaults, `masterData.${type}`) ?? null;
    return typeof value === 'string' ? parseMasterData(value) : value;
  }

  /** Stores a configuration. It takes effect at its time, or when the app version that it was made for runs. */
  async setSettings(record: SettingsRecord | null): Promise<void> {
    if (!record?.config) return;
    const { config, softwareVersion, versionLabel, plannedActivationDate } = record;
    await this.element.save(
      softwareVersion || this.app.version,
      versionLabel || NO_VERSION,
      plannedActivationDate,
      config,
    );
  }

  /** In effect until it is reverted or a stored configuration is activated. */
  setTemporarySettings(config: SettingsTree): void {
    this.putInEffect(config);
  }

  revertTemporarySettings(): void {
    this.putInEffect(this.element.getContent());
  }

  /** Adds to the overrides, or drops them all with null. Temporary settings end. */
  overrideSettings(config: SettingsTree | null): void {
    this.overrides = config ? mergeSettings(this.overrides, config) : undefined;
    this.revertTemporarySettings();
  }

  /** Asks the back-end whether it has another configuration. */
  async checkForUpdate(): Promise<void> {
    const version = this.isOutdated() ? NO_VERSION : (this.getVersion() ?? NO_VERSION);
    await this.setSettings(await this.model.requestCheckSettingsServerData(this.app.version, version));
  }

  async requestSettings(softwareVersion = this.app.version): Promise<void> {
    await this.setSettings(await this.model.requestSettingsServerData(softwareVersion));
  }

  saveSettingsFile(config: SettingsTree): Promise<void> {
    return this.files.save(config);
  }

  deleteSettingsFile(): Promise<void> {
    return this.files.deleteAll();
  }

  /** The back-end's version of the stored configuration. */
  getVersion(): string | undefined {
    return this.element.getVersion();
  }

  /** Nothing is stored, or it was made for another app version. */
  isOutdated(): boolean {
    return this.element.getSoftwareVersion() !== this.app.version;
  }

  private putInEffect(config?: SettingsTree): void {
    const configuration = this.overrides ? mergeSettings(config, this.overrides) : config;
    this.configuration = configuration ?? {};
    this.effective = this.withDeviceHardware(mergeWhenRead(this.defaults, this.configuration));
    this.unusable.clear();
    this.changed.dispatch();
  }

  /** Some devices have hardware settings of their own; they replace the general ones whole. */
  private withDeviceHardware(tree: SettingsTree): SettingsTree {
    const description = this.device?.getDeviceDescription() ?? '';
    return whenRead(Object.keys(tree), (name) => {
      const module = tree[name];
      if (name !== 'hardware' || !isSettingsTree(module)) return module;
      const own = module.devSpecConfig;
      const isNamed = isSettingsTree(own) && Object.keys(own).includes(description);
      return isNamed ? { ...module, config: own[description] } : module;
    });
  }

  private storeWithoutVersion(config: SettingsTree): Promise<void> {
    return this.element.save(this.app.version, NO_VERSION, null, config);
  }

  /** A configuration of the back-end is reported as active and kept where it outlives the database. */
  private passOnActivated(): void {
    const config = this.element.getContent();
    const version = this.getVersion();
    if (!config || !version || version === NO_VERSION || this.isOutdated()) return;
    this.model.requestSettingsActivated(moment(), this.app.version, version).catch(ignoreError);
    this.saveSettingsFile(config).catch(ignoreError);
    if (this.store.isAvailable()) this.store.setSettings(config).catch(ignoreError);
  }
}

/** The emulator has its settings beside the start page. */
async function fetchCustomSettings(): Promise<SettingsTree> {
  const response = await fetch('./custom.json');
  if (!response.ok) throw new Error(`custom.json: ${response.status} ${response.statusText}`);
  return response.json();
}
