import { bindingProvider } from 'knockout';
import { ClassBindingProvider } from './bindings/classBindingProvider';
import { registerBindings } from './bindings/register';
import { startDeferredUpdates } from './deferredUpdates';
import { installObservableExtensions } from './observableExtensions';

/** Makes the view binding framework ready for the pages. Comes before everything that makes observables. */
export function startViewBinding(): void {
  startDeferredUpdates();
  installObservableExtensions();
  registerBindings();
  bindingProvider.instance = new ClassBindingProvider({
    defaultAccessor: '$root.settings',
    fallbackProvider: new bindingProvider(),
  });
}
