import { ViewModels } from '../contracts/baseVm';
import { Container } from '../core/dependencyInjection';
import { BaseVm } from './baseVm';

/** Provides the view models. Modules can only be opened after this. */
export function provideViewModels(): void {
  Container.provide(ViewModels, () => ({ create: (module, callParams) => new BaseVm(module, callParams) }));
}
