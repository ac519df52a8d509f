// @vitest-environment jsdom
import type { Observable } from 'knockout';
import { expect, test, vi } from 'vitest';
import { type DateTime, moment } from '../../../core/date';
import { contactSupport } from './contactSupport';

test('a support request opens as an e-mail with the data of the device, and the log of two days is sent', () => {
  // It must return a promise, because `sendMessage` attaches a `catch` to the result.
  const sendReports = vi.fn(async (_start: DateTime) => {});
  const launchApplicationByUri = vi.fn((_uri: string) => {});
  const viewmodel = {
    software: { appVersion: '1.6.1', sendReports, launchApplicationByUri },
    device: { uniqueDeviceId: 'WEB-4711' },
  };
  const { supportMessage, sendMessage } = contactSupport.extendViewmodel!(viewmodel as never, {}) as {
    supportMessage: Observable<string>;
    sendMessage(): void;
  };
  // The text holds characters with a meaning in a URL: an unescaped "&" would end the body, and
  // "%" begins an escape. The single "\n" must arrive as "\r\n".
  supportMessage('Brakes & tyres:\n100 % of the photos are missing');
  sendMessage();
  const mail = new URL(launchApplicationByUri.mock.calls[0]![0]);
  expect(mail.href).toMatch(/^mailto:[^?]+@/);
  const lines = mail.searchParams.get('body')!.split('\r\n');
  expect(lines).toEqual(
    expect.arrayContaining([
      'Brakes & tyres:',
      '100 % of the photos are missing',
      'App Version: 1.6.1',
      'Unique Device ID: WEB-4711',
    ]),
  );
  // `diff` drops the fraction of an hour, so the moment that passes between the call and this line
  // does not change the 48.
  expect(moment().diff(sendReports.mock.calls[0]![0], 'hours')).toBe(48);
});
