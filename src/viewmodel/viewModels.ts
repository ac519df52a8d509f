import { ViewModels } from '../contracts/baseVm';
import { Container } from '../core/dependencyInjection';
import { BaseVm } from './baseVm';

/** From now on modules can open. */
export function provideViewModels(): void {
  Container.provide(ViewModels, () => ({ create: (module, callParams) => new BaseVm(module, callParams) }));
}
