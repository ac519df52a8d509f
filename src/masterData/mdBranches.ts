/*
 * Requests the branches without passing on any update parameters, so each update asks in the same
 * way.
 */
import { Service } from '../core/dependencyInjection';
import { MdArrayManager } from './mdArrayManager';

/** The branches of the company. */
@Service()
export class MdBranches extends MdArrayManager {
  constructor() {
    super('branches', { request: (model) => model.requestBranchesMasterData() });
  }
}
