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
import { createLazyObject } from '../settings/builders/createLazyObject';
import { defaultSettings } from '../settings/defaultSettings';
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

/** The version of a configuration that did not come from the back-end. */
const NO_VERSION = '0';

/** The type of the default at a path, or `unknown` if there is no default. */
type DefaultAt<Tree, Path extends string> = Path extends `${infer Name}.${infer Rest}`
  ? Name extends keyof Tree
    ? DefaultAt<Tree[Name], Rest>
    : unknown
  : Path extends keyof Tree
    ? Tree[Path]
    : unknown;

/** Returns the default settings. A page from a development back-end uses this back-end by default. */
function getDefaults(): SettingsTree {
  const { backendUrl, env } = getBaseConfig() ?? {};
  // Callers get references to the values. In tests and debug builds, code that changes a default throws.
  const keep = env?.debug === false ? <T>(module: T) => module : deepFreeze;
  const defaults = createLazyObject(Object.keys(defaultSettings), (name) =>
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
  /** Settings that override every configuration, stored or temporary. */
  private overrides?: SettingsTree;
  /** Paths of unusable values that were already reported. */
  private readonly unusable = new Set<string>();
  private readonly files: SettingsFiles;
  private model!: SettingsRequests;
  private device?: Device;
  private mdm?: Mdm;

  constructor() {
    Container.fillInjectionsOf(this);
    this.files = new SettingsFiles(this.file, () => !!this.mdm?.isInstalled());
  }

  /**
   * The stored configuration. `MdStorage` cannot be injected, because it writes the log, which needs these settings.
   */
  private get element(): MdElement<SettingsTree> {
    return Container.get(MdStorage).getElement('settings');
  }

  /**
   * Applies the stored configuration, or a new settings file instead. If there is neither, asks the store app for
   * settings.
   */
  async initialize(model: SettingsRequests, device: Device, mdm: Mdm): Promise<void> {
    Object.assign(this, { model, device, mdm });
    this.element.updateEvent.add(this.putInEffect, this);
    this.element.activationEvent.add(this.publishActivated, this);
    await this.element.initialize();

    const isNothingStored = !this.element.getContent();
    if (this.app.type === 'EMULATOR') {
      if (isNothingStored) await this.storeWithoutVersion(await fetchCustomSettings());
      return;
    }
    const file = await this.files.readNew(isNothingStored);
    if (file) {
      await this.storeWithoutVersion(file.config);
      await this.files.markApplied(file);
    } else if (isNothingStored) {
      const config = this.store.isAvailable() && (await this.store.getSettings().catch(() => undefined));
      if (config) await this.storeWithoutVersion(config);
      else this.putInEffect();
    }
  }

  /**
   * Returns the value at a dotted path, or the whole tree without a path. Its type is the type of its default, or the
   * one that the caller names. Copy a value before you change it.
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
   * Returns a group of settings. If the whole group is unusable, or a group or list in it, the default replaces this
   * part, and the unusable value is logged for support.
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
   * Returns a value if it is usable. Otherwise, logs it for support and returns the default, or undefined if that is
   * unusable, too.
   */
  getUsable<T>(path: string, isUsable: (value: unknown) => value is T): T | undefined {
    const value = this.getSettings<unknown>(path);
    if (isUsable(value)) return value;
    this.reportUnusable(path, value);
    const normal = findSetting(this.defaults, path);
    return isUsable(normal) ? normal : undefined;
  }

  /** Logs an unusable value, once for each configuration. */
  private reportUnusable(path: string, value: unknown): void {
    if (value === undefined || value === '' || this.unusable.has(path)) return;
    this.unusable.add(path);
    const text = `The setting ${path} cannot be used: ${JSON.stringify(value)}`;
    const { CRITICAL } = ReportingLevel;
    Container.get(Reporting).report(CRITICAL, 'application', 'masterData/mdSettings', 'reportUnusable', text);
  }

  /**
   * Returns master data from the settings, or null if there are none. Throws if their text cannot be parsed.
   *
   * @param type the name below "masterData"; "/" separates levels
   * @param contentType "text" returns texts as they are
   */
  getMasterData<T = unknown>(type: string, contentType: 'json' | 'text', serverPartOnly = false): T | null {
    const value = this.getSettings<unknown>(`masterData.${type.replace(/\//g, '.')}`, serverPartOnly) ?? null;
    return (contentType === 'json' && typeof value === 'string' ? parseMasterData(value) : value) as T | null;
  }

  /**
   * Returns the app's own master data. They are used if the configuration has no master data of this type, or only
   * unreadable ones.
   */
  getDefaultMasterData(type: string): unknown {
    const value = findSetting(this.defaults, `masterData.${type}`) ?? null;
    return typeof value === 'string' ? parseMasterData(value) : value;
  }

  /**
   * Stores a configuration. It takes effect at once, or later if it is planned for a time or was made for a newer app
   * version.
   */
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

  /** Applies a configuration until it is reverted or a stored one is activated. */
  setTemporarySettings(config: SettingsTree): void {
    this.putInEffect(config);
  }

  revertTemporarySettings(): void {
    this.putInEffect(this.element.getContent());
  }

  /** Adds to the overrides, or deletes them all if `config` is null. Also reverts temporary settings. */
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

  /** Returns the version that the back-end gave the stored configuration. */
  getVersion(): string | undefined {
    return this.element.getVersion();
  }

  /** Whether no configuration is stored, or only one for another app version. */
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

  /** Replaces the hardware settings if there are special ones for this kind of device. The two are not merged. */
  private withDeviceHardware(tree: SettingsTree): SettingsTree {
    const description = this.device?.getDeviceDescription() ?? '';
    return createLazyObject(Object.keys(tree), (name) => {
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

  /** Reports a configuration of the back-end as active, and copies it to places that outlive the database. */
  private publishActivated(): void {
    const config = this.element.getContent();
    const version = this.getVersion();
    if (!config || !version || version === NO_VERSION || this.isOutdated()) return;
    this.model.requestSettingsActivated(moment(), this.app.version, version).catch(ignoreError);
    this.saveSettingsFile(config).catch(ignoreError);
    if (this.store.isAvailable()) this.store.setSettings(config).catch(ignoreError);
  }
}

/** Reads the settings of the emulator from a file beside the start page. */
async function fetchCustomSettings(): Promise<SettingsTree> {
  const response = await fetch('./custom.json');
  if (!response.ok) throw new Error(`custom.json: ${response.status} ${response.statusText}`);
  return response.json();
}
