import { api } from '../api';
import { LoginProvider } from './loginProvider';
import { mapSmartLoginResult, type SmartLoginResult } from './smartLoginResult';

export type SmartLogin =
  | { mode: 'user'; username: string; password: string }
  | { mode: 'pin'; vehicleRegNo?: string; mobilePhoneNo?: string; pin: string }
  | { mode: 'sms-token'; token: string };

/** Returns the operation for a login, and its data. */
function describeLogin(login: SmartLogin) {
  if (login.mode === 'sms-token') return [api.Auth.LoginWithSmsToken, { Token: login.token }] as const;
  if (login.mode === 'user')
    return [api.Auth.LoginWithUser, { UserName: login.username, Password: login.password }] as const;
  const { vehicleRegNo, mobilePhoneNo, pin } = login;
  return [api.Auth.LoginWithPin, { LicenseNumber: vehicleRegNo, MobileNo: mobilePhoneNo, Pin: pin }] as const;
}

/** Logs a driver in on a phone that has no key of its own. The answer contains the whole registration. */
export class SmartAuthProvider extends LoginProvider<SmartLogin, SmartLoginResult> {
  protected async login(): Promise<SmartLoginResult> {
    const [operation, Reqdata] = describeLogin(this.params);
    const { Result } = await this.client.request(operation, { Reqdata }, { force: true, authProvider: null });
    if (!Result?.Token || !Result.Registration)
      throw new Error('Invalid server result; Token or Registration missing');
    this.accessToken = Result.Token;
    return mapSmartLoginResult(Result.Registration);
  }
}
