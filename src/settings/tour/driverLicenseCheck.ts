import { off } from '../builders/values';

/** The reactions of the app to an event, by how urgent the check of the driving licence is. */
const reactions = (ok: string) => ({
  OK: { action: ok },
  WARNING: { action: 'warn_optional' },
  DEADLINE: { action: 'warn_mandatory' },
});

export const driverLicenseCheck = () => ({
  ...off('startAfterDriverLogin', 'startAfterDriverChanged', 'startAtTourStart'),
  maxAppTimerInterval: 0, // seconds, 0: off
  haltDetectionTime: 0, // seconds, 0: off
  useHaltDetectionTimeForD8: false,
  startWithoutSeverity: true,
  closeOnRegChg: "function(){return(changedItems.driverNo === 'unregistered');}()",
  showAutoCloseHint: true,
  driverLogin: reactions('none'),
  tourStart: reactions('none'),
  appointmentTimerExpired: reactions('warn_only'),
  haltDetectionTimerExpired: reactions('none'),
  menuButton: reactions('optional'),
});
