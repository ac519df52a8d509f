import { observable, pureComputed } from 'knockout';
import { Channel } from '../application/controlChannelLogic';
import { Container, Inject } from '../core/dependencyInjection';
import { Mdm } from '../device/mdm';
import { Network } from '../device/network';
import { Phone } from '../device/phone';
import { WiFi } from '../device/wifi';
import { type ObservablesOf, updateObservables } from './base/observables';
import { runInBackground } from './base/runInBackground';
import { type Subscriber, subscribe } from './base/subscriptions';

export enum ConnectionState {
  /**
   * The device is online, and the back-end can send pushes. Devices without a control channel for pushes always have
   * this state while they are online.
   */
  Connected = 'connected',
  Online = 'online',
  Offline = 'offline',
}

const networkFacts = {
  isOnline: (network: Network) => network.isOnline(),
  name: (network: Network) => network.getConnectionTypeString(),
};

const phoneFacts = {
  phoneAirplaneModeState: (phone: Phone) => !!phone.isAirplaneModeEnabled(),
  phoneMobileDataEnabled: (phone: Phone) => !!phone.isMobileDataEnabled(),
  phoneDataRoamingState: (phone: Phone) => !!phone.isRoamingEnabled(),
  phoneSimState: (phone: Phone) => phone.getSimState(),
  phoneSimCardOperatorId: (phone: Phone) => phone.getSimOperatorId(),
  phoneSimCardOperatorName: (phone: Phone) => phone.getSimOperatorName(),
  phoneServiceState: (phone: Phone) => phone.getServiceState(),
  phoneServiceOperatorId: (phone: Phone) => phone.getServiceOperatorId(),
  phoneServiceOperatorName: (phone: Phone) => phone.getServiceOperatorName(),
  phoneServiceIsRoaming: (phone: Phone) => phone.isServiceRoaming(),
  phoneServiceIsManuallySelected: (phone: Phone) => phone.isServiceManualSelection(),
  phoneSignalStrength: (phone: Phone) => phone.getSignalStrength(),
  phoneDataConnectionState: (phone: Phone) => phone.getConnectionState(),
  phoneDataConnectionNetworkType: (phone: Phone) => phone.getConnectionType(),
  phoneDataConnectionNetworkApn: (phone: Phone) => phone.getConnectionApn(),
  phoneDataConnectionLocalIp: (phone: Phone) => phone.getConnectionIpAddress(),
  phoneDataConnectionGatewayIp: (phone: Phone) => phone.getConnectionGwAddress(),
  phoneDataConnectionDns1Ip: (phone: Phone) => phone.getConnectionDns1Address(),
  phoneDataConnectionDns2Ip: (phone: Phone) => phone.getConnectionDns2Address(),
};

const wifiFacts = {
  wifiPowerState: (wifi: WiFi) => wifi.getState(),
  wifiApState: (wifi: WiFi) => wifi.getApState(),
  wifiConnectedState: (wifi: WiFi) => wifi.getConnectionState(),
  wifiSsid: (wifi: WiFi) => wifi.getConnectionSsid(),
  wifiBssid: (wifi: WiFi) => wifi.getConnectionBssid(),
  wifiIpAddress: (wifi: WiFi) => wifi.getConnectionIpAddress(),
  wifiNetworkMask: (wifi: WiFi) => wifi.getConnectionNetmask(),
  wifiDefaultGateway: (wifi: WiFi) => wifi.getConnectionGwAddress(),
  wifiDns1: (wifi: WiFi) => wifi.getConnectionDns1Address(),
  wifiDns2: (wifi: WiFi) => wifi.getConnectionDns2Address(),
  wifiSignalStrength: (wifi: WiFi) => wifi.getSignalStrength(),
  wifiLinkSpeed: (wifi: WiFi) => wifi.getSignalSpeed(),
};

const agentFacts = {
  phoneSimCardSerial: (mdm: Mdm) => mdm.getDeviceInfo().phoneSimCardId,
  phoneSimCardImsi: (mdm: Mdm) => mdm.getDeviceInfo().phoneImsi,
  wifiMacAddress: (mdm: Mdm) => mdm.getDeviceInfo().wifiMacAddress,
  systemNrOfSmsMmsNotifications: (mdm: Mdm) => mdm.getNotificationsCount().sms,
  systemNrOfVoiceCallNotifications: (mdm: Mdm) => mdm.getNotificationsCount().voiceCall,
  systemNrOfVadevaVuraNotifications: (mdm: Mdm) => mdm.getNotificationsCount().vadevaVura,
};

type Facts = typeof networkFacts & typeof phoneFacts & typeof wifiFacts & typeof agentFacts;

const simTexts: Partial<Record<string, string>> = {
  'card-restricted': 'restricted',
  'card-io-error': 'error present but faulty',
  'perm-disabled': 'error permanently disabled',
  'not-ready': 'not ready',
  absent: 'absent',
  'network-locked': 'network locked',
  'pin-required': 'pin required',
  'puk-required': 'puk required',
  ready: 'ready',
};

const serviceTexts: Partial<Record<string, string>> = {
  'power-off': 'power off',
  'out-of-service': 'out of service',
  'emergency-only': 'emergency only',
  'in-service': 'in service',
};

export interface NetworkVm extends ObservablesOf<Facts> {}

/** The connections of the device: to the back-end, by phone and by Wi-Fi. */
export class NetworkVm {
  @Inject(() => Channel) private readonly controlChannel!: Channel;
  @Inject(() => Mdm) private readonly mdm!: Mdm;
  @Inject(() => Network) private readonly network!: Network;
  @Inject(() => Phone) private readonly phone!: Phone;
  @Inject(() => WiFi) private readonly wifi!: WiFi;

  /** Whether the control channel is connected. */
  readonly isConnected = observable(false);
  readonly connectionState = pureComputed(() => {
    if (!this.isOnline()) return ConnectionState.Offline;
    const isReachable = this.isConnected() || !this.controlChannel.isAvailable();
    return isReachable ? ConnectionState.Connected : ConnectionState.Online;
  });
  readonly phoneSimStateText = pureComputed(() => simTexts[this.phoneSimState()] ?? 'unknown');
  readonly phoneServiceStateText = pureComputed(() => serviceTexts[this.phoneServiceState()] ?? 'unknown');

  constructor(baseVm: Subscriber) {
    Container.fillInjectionsOf(this);
    const { controlChannel, mdm, network, phone, wifi } = this;
    const showNetwork = () => updateObservables(this, networkFacts, network);
    const showPhone = () => updateObservables(this, phoneFacts, phone);
    const showWifi = () => updateObservables(this, wifiFacts, wifi);
    const showAgent = () => updateObservables(this, agentFacts, mdm);
    for (const showFacts of [showNetwork, showPhone, showWifi, showAgent]) showFacts();
    this.isConnected(controlChannel.isConnected());

    subscribe(baseVm, network.addListener, network.removeListener, showNetwork);
    const { addConnectListener, removeConnectListener } = controlChannel;
    subscribe(baseVm, addConnectListener, removeConnectListener, (isConnected) =>
      this.isConnected(isConnected),
    );
    baseVm.subscriptions.push(
      phone.onAirplaneModeEnabledChanged(showPhone),
      phone.onMobileDataEnabledChanged(showPhone),
      phone.onDataRoamingEnabledChanged(showPhone),
      phone.onSimChanged(showPhone),
      phone.onServiceChanged(showPhone),
      phone.onSignalStrengthChanged(showPhone),
      phone.onConnectionChanged(showPhone),
      wifi.onWifiStateChanged(showWifi),
      wifi.onWifiApStateChanged(showWifi),
      wifi.onConnectionChanged(showWifi),
      wifi.onSignalStrengthChanged(showWifi),
      mdm.onDeviceInfoChanged(showAgent),
      mdm.onNotificationsCountChanged(showAgent),
    );
  }

  turnWifiOn(): true {
    return runInBackground(this.mdm.setWifiEnabled(true));
  }

  turnWifiOff(): true {
    return runInBackground(this.mdm.setWifiEnabled(false));
  }
}
