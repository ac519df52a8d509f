// @vitest-environment jsdom
/** Phones end apps while their screens are dark. */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Model } from '../../model/model';
import { vehicleCheck as settings } from '../../settings/vehicleCheck';
import { statusesOf, tap } from '../../viewmodel/vehicleCheck/testing/startCheck';
import { startChecks } from './testing/startChecks';

type LogOff = (model: Model) => unknown;

test.each<[when: string, hasDefect: boolean, hours: number, userAtStart: string, logOff?: LogOff]>([
  ['at the next start, when he has found nothing', false, 0, ''],
  ['at the next start, when he does not come back within an hour', true, 1, ''],
  ['when he has gone on with what he has found', true, 0, 'eva'],
  [
    'when the screen changes before he goes on',
    true,
    0,
    'eva',
    ({ inactivity }) => inactivity.onUserPresentChanged(true),
  ],
  [
    'when the office says so before he goes on',
    true,
    0,
    'eva',
    ({ registration }) => registration.checkUnregister('eva', '2101-01-01T00:00:00Z'),
  ],
])(
  'a user whose check was killed in the dark is logged off %s',
  async (_, hasDefect, hours, userAtStart, logOff) => {
    onTestFinished(() => void vi.useRealTimers());
    const device = await startChecks({
      vehicleCheckSignature: { ...settings.vehicleCheckSignature, showSignatureField: false },
    });
    let app = await device.startApp();
    await app.model.registration.setRegistration('WEB1', '', 'O 1', 'O 1');
    await app.model.registration.setUser('eva');
    const { vehicleCheck } = await app.open();
    await app.step('next');
    if (hasDefect) tap(vehicleCheck, 'truck/tyres/airPressure/frontLeft');
    app.model.inactivity.onUserPresentChanged(false);
    app.model.inactivity.onUserPresentChanged(true);
    await app.kill();
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + hours * 3_600_000 });

    app = await device.startApp();
    const { registration } = app.model;
    await expect.poll(() => registration.getUserName()).toBe(userAtStart);
    await logOff?.(app.model);
    const userOfCheck = logOff ? '' : userAtStart;
    await expect.poll(() => registration.getUserName()).toBe(userOfCheck);
    const { vehicleCheck: next } = await app.open();
    await app.step('next');
    expect(statusesOf(next)).toHaveLength(hasDefect ? 1 : 0);
    while ((await app.step('next')) !== 'viewSignature');
    await app.step('next');
    expect(registration.getUserName()).toBe(userOfCheck);
    await app.close();
    await expect.poll(() => registration.getUserName()).toBe('');
  },
);
