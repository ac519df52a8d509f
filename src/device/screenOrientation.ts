import { evaluateExpression } from '../core/codeBinder';
import { Container } from '../core/dependencyInjection';
import { Reporting, ReportingLevel } from './reporting';

/** The orientations that the app can request. The numbers are those of Android. */
export enum RequestedScreenOrientation {
  Unknown = -2,
  Unspecified = -1,
  Landscape = 0,
  Portrait = 1,
  User = 2,
  Behind = 3,
  Sensor = 4,
  NoSensor = 5,
  SensorLandscape = 6,
  SensorPortrait = 7,
  ReverseLandscape = 8,
  ReversePortrait = 9,
  FullSensor = 10,
  UserLandscape = 11,
  UserPortrait = 12,
  FullUser = 13,
  Locked = 14,
}

/**
 * Evaluates the settings' expression for the orientation of a device. Returns `Unspecified` if the result is invalid.
 */
export function evaluateOrientation(expression: unknown, deviceName: string): RequestedScreenOrientation {
  const { Unspecified, Locked } = RequestedScreenOrientation;
  try {
    const value: unknown = evaluateExpression(String(expression), { deviceName });
    return typeof value === 'number' && value >= Unspecified && value <= Locked ? value : Unspecified;
  } catch (error) {
    const { message, stack } = error as Error;
    Container.get(Reporting).report(
      ReportingLevel.CRITICAL,
      'software',
      'device/device',
      '_onSettingsChanged',
      `core/screen/orientation/defaultOrientation Error: ${message}`,
      [
        ['message', message],
        ['stack', stack],
      ],
    );
    return Unspecified;
  }
}
