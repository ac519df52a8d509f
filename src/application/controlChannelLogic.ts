/*
 * Tells the control channel how to reach the back-end, and turns its messages into named pushes
 * for the application. A change of the settings, the registration, the language or the connection
 * state leads to `configure`, which builds the whole configuration again and sends it if it
 * differs from the last one. In the other direction, a message is looked up in `pushes` by its
 * `RecType` and goes out through `event`. `initialize` registers all the listeners, so messages
 * that come before it are not dispatched here.
 */
import type { ControlChannelMessage, ControlChannelServer } from '../../platform/plugins';
import { LanguageModule } from '../contracts/languageModule';
import { Model } from '../contracts/model';
import { Registration } from '../contracts/registration';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { Signal } from '../core/signal';
import { getTextGroup } from '../core/textGroup';
import { ControlChannel } from '../device/controlChannel';
import { Device } from '../device/device';
import { Reporting } from '../device/reporting';
import { SentConfiguration } from '../device/sentConfiguration';
import { MdSettings } from '../masterData/mdSettings';
import { readConnections } from '../model/webservice/connectionSettings';
import { WebService } from '../model/webservice/webservice';
import { pushes } from './pushes';

/**
 * Text that is not valid JSON is passed on as it is, so a push with a plain word still reaches the
 * listeners. Numbers change their type: the text `12` becomes the number 12, while `abc` stays a
 * string.
 */
function parseRecord(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

/** Keeps the device connected with the back-end, and dispatches the pushes of the back-end. */
@Service()
export class Channel {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;
  @Inject(() => Reporting) private readonly reporting!: Reporting;
  @Inject(() => Device) private readonly device!: Device;
  @Inject(() => ControlChannel) private readonly controlChannel!: ControlChannel;
  @Inject(() => Registration) private readonly registration!: Registration;
  @Inject(() => LanguageModule) private readonly languageModule!: LanguageModule;
  @Inject(() => Model) private readonly model!: Model;
  @Inject(() => WebService) private readonly webService!: WebService;

  /** Dispatched for each push, with its name and its record. */
  readonly event = new Signal<[name: string, record: unknown]>();
  /**
   * Must stay above the next two fields, because field initializers run in order and these read
   * `add` and `remove` from it.
   */
  private readonly connect = new Signal<[isConnected: boolean]>();
  readonly addConnectListener = this.connect.add;
  readonly removeConnectListener = this.connect.remove;

  /**
   * Part of the path of each server address. `initialize` replaces this value before it builds the
   * first configuration.
   */
  private deviceType = 'QorE';
  private readonly sentConfiguration = new SentConfiguration();

  constructor() {
    Container.fillInjectionsOf(this);
  }

  initialize(deviceType: string): void {
    // Must come before `configure`, which puts the device type into the server addresses.
    this.deviceType = deviceType;
    this.configure();
    this.controlChannel.onStateChanged(() => {
      // The back-end may have refused the connection because of a wrong device time. The next attempt then needs the
      // corrected time.
      this.configure();
      this.connect.dispatch(this.isConnected());
    });
    this.controlChannel.onMessageReceived((message) => this.onMessageReceived(message));
    this.mdSettings.addListener(this.configure, this);
    this.registration.registrationChangedEvent.add(this.configure, this);
    this.languageModule.addListener(this.configure, this);
  }

  start(): void {
    this.controlChannel.start();
  }

  isAvailable(): boolean {
    return this.controlChannel.isAvailable();
  }

  isConnected(): boolean {
    return this.controlChannel.getState() === 'connected';
  }

  getServerIpAddress(): string {
    return this.controlChannel.getHostAddress();
  }

  /** Adds a listener that is called when the connection or the server has changed. */
  get onStateChanged(): ControlChannel['onStateChanged'] {
    return this.controlChannel.onStateChanged;
  }

  /**
   * Takes no arguments and reads every value anew, so any listener can call it whatever has
   * changed. While the channel is not available nothing is sent, and a later change has to trigger
   * the next attempt.
   */
  private configure(): void {
    if (!this.isAvailable()) return;
    const configuration = {
      servers: this.getServers(),
      jwk: this.model.getWebserviceJWK(),
      uniqueDeviceNo: this.device.getUniqueDeviceId(),
      deviceNo: this.registration.getDeviceId(),
      serverTimeOffset: this.webService.getServerTimeOffset(),
      translations: getTextGroup('controlChannel.notifications'),
    };
    // The result may be undefined, hence the `?.` before `catch`. A failed attempt ends in
    // `ignoreError` and does not disturb the listener that caused it.
    this.sentConfiguration
      .sendIfChanged(configuration, (changed) => this.controlChannel.configure(changed))
      ?.catch(ignoreError);
  }

  /** Returns the usual server, followed by the servers that are only used with Wi-Fi. */
  private getServers(): ControlChannelServer[] {
    const { general, anyWifi, networks } = readConnections(this.mdSettings);
    // A missing address gives an empty `webSocketUrl` instead of a path without a host. Otherwise
    // `http:` becomes `ws:` and `https:` becomes `wss:`, because the captured `s` is put back. No
    // slash is inserted before the device type, so `backendUrl` has to end with one.
    const toServer = (backendUrl = ''): ControlChannelServer => ({
      mode: 'webSocket',
      webSocketUrl:
        backendUrl && `${backendUrl}${this.deviceType}/ws/controlChannel`.replace(/^http(s?):/, 'ws$1:'),
    });
    // The usual server keeps the first place even if its address is empty, while Wi-Fi entries
    // without an address are dropped. With two networks of which one has an address, and none for
    // `anyWifi`, the list has two servers. An entry without `ssid` gets no `networkName`.
    return [
      toServer(general.backendUrl),
      ...[anyWifi, ...networks]
        .filter(({ backendUrl }) => backendUrl)
        .map(({ ssid, backendUrl }) => ({
          networkType: 'wifi' as const,
          ...(ssid && { networkName: ssid }),
          ...toServer(backendUrl),
        })),
    ];
  }

  private onMessageReceived(message?: ControlChannelMessage): void {
    if (!message?.RecType) return;
    const { RecType, RecData } = message;
    const { LEVEL_NORMAL } = this.reporting;
    const module = 'application/controlChannelLogic';
    this.reporting.report(
      LEVEL_NORMAL,
      'communication',
      module,
      '_onServerMessageReceived',
      'received server message on control channel',
      ['rectype', RecType],
    );
    // The message has been reported by now, so the log also shows types that `pushes` does not
    // know.
    const push = pushes.get(RecType);
    if (!push) return;
    this.reporting.report(LEVEL_NORMAL, push.tags, module, 'onServerMessageReceived', push.text);
    // Only text is parsed. Other data is passed on unchanged, so listeners get undefined if the
    // message has no `RecData`.
    this.event.dispatch(push.event, typeof RecData === 'string' ? parseRecord(RecData) : RecData);
  }
}
