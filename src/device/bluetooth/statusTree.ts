import { moment } from '../../core/date';
import { elapsedTime } from '../../core/time';
import type { Bluetooth } from '../bluetooth';
import { ConnectState, type Peer } from './peers';

const wasEverWanted = ({ param }: Peer): boolean => !!(param.deviceName || param.deviceAddress);

const describeParameters = ({ param }: Peer) => ({
  DeviceName: param.deviceName,
  DeviceAddress: param.deviceAddress,
  // Shows whether there is a PIN, but not the PIN itself.
  PairingPin: param.pairingPin && '****',
});

const describeAccess = ({ isActivated, connectState }: Peer) => ({
  IsActivated: isActivated,
  ConnectState: connectState,
});

function describeBox(bluetooth: Bluetooth) {
  const { dravik } = bluetooth.peers;
  const isConnected = dravik.connectState >= ConnectState.Connected;
  const { lastEisDataTime } = dravik;
  return {
    Param: {
      ...describeParameters(dravik),
      Modes: dravik.param.modes,
      EisChannelRate: dravik.param.eisChannelRate,
    },
    States: {
      ...describeAccess(dravik),
      DeviceName: bluetooth.getDravikDeviceName(),
      DeviceAddress: bluetooth.getDravikDeviceAddress(),
      HardwareId: isConnected ? bluetooth.getDravikHardwareId() : 0,
      SoftwareVersion: isConnected ? dravik.softwareVersion : '',
      AvailableChannels: isConnected ? dravik.availableChannels : 0,
      EisChannelDataCurrent: isConnected && dravik.isEisDataCurrent,
      LastEisChannelDataTime:
        isConnected && lastEisDataTime >= 0
          ? moment()
              .subtract(elapsedTime() - lastEisDataTime)
              .format()
          : '',
    },
  };
}

function describeCarbox(bluetooth: Bluetooth) {
  const { pelluxCarbox } = bluetooth.peers;
  return {
    Param: describeParameters(pelluxCarbox),
    States: {
      ...describeAccess(pelluxCarbox),
      ...(wasEverWanted(pelluxCarbox) && {
        DeviceName: bluetooth.getPelluxCarboxDeviceName(),
        DeviceAddress: bluetooth.getPelluxCarboxDeviceAddress(),
      }),
    },
  };
}

function describeHeadset(bluetooth: Bluetooth) {
  const { headset } = bluetooth.peers;
  const isFound = headset.connectState > ConnectState.Searching;
  return {
    Param: describeParameters(headset),
    States: {
      ...describeAccess(headset),
      DeviceName: bluetooth.getHeadsetDeviceName(),
      DeviceAddress: bluetooth.getHeadsetDeviceAddress(),
      ...(wasEverWanted(headset) && { ConnectionState: isFound ? headset.active.connectionState : -1 }),
      AudioConnectionState: isFound ? headset.active.audioConnectionState : -1,
    },
  };
}

/** The state of the adapter and the devices, for the back-end. */
export const describeStatus = (bluetooth: Bluetooth) => ({
  PowerState: bluetooth.powerStateToText(bluetooth.getPowerState()),
  DeviceName: bluetooth.getOwnDeviceName(),
  Dravik: describeBox(bluetooth),
  Pellux: describeCarbox(bluetooth),
  Headset: describeHeadset(bluetooth),
});
