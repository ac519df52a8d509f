/*
 * Binds the array manager to the name `user`, the request for user master data and the sort key
 * `NfcUid`.
 */
import { Service } from '../core/dependencyInjection';
import { MdArrayManager } from './mdArrayManager';

/** People who can log in. */
@Service()
export class MdUser extends MdArrayManager {
  constructor() {
    super('user', {
      request: (model, parameters) => model.requestUserMasterData(false, parameters),
      sortedBy: 'NfcUid',
    });
  }
}
