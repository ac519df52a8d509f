import { InputBlocker as InputBlockerContract } from '../contracts/inputBlocker';
import { InputProcessor as InputProcessorContract } from '../contracts/inputProcessor';
import { LanguageModule as LanguageModuleContract } from '../contracts/languageModule';
import { MdTemplates as MdTemplatesContract } from '../contracts/mdTemplates';
import { MdVehicle as MdVehicleContract } from '../contracts/mdVehicle';
import { Model as ModelContract } from '../contracts/model';
import { Registration as RegistrationContract } from '../contracts/registration';
import { Container } from '../core/dependencyInjection';
import { InputBlocker } from '../device/inputBlocker';
import { InputProcessor } from '../masterData/inputProcessor';
import { MdTemplates } from '../masterData/mdTemplates';
import { MdVehicle } from '../masterData/mdVehicle';
import { LanguageModule } from '../model/appearance/languageModule';
import { Model } from '../model/model';
import { Registration } from '../model/registration/registration';

/** Provides the services for the contracts that lower folders inject. */
export function provideServices(): void {
  Container.provide(InputBlockerContract, () => Container.get(InputBlocker));
  Container.provide(InputProcessorContract, () => Container.get(InputProcessor));
  Container.provide(LanguageModuleContract, () => Container.get(LanguageModule));
  Container.provide(MdTemplatesContract, () => Container.get(MdTemplates));
  Container.provide(MdVehicleContract, () => Container.get(MdVehicle));
  Container.provide(ModelContract, () => Container.get(Model));
  Container.provide(RegistrationContract, () => Container.get(Registration));
}
