import { bindingProvider } from 'knockout';
import { ClassBindingProvider } from './bindings/classBindingProvider';
import { registerBindings } from './bindings/register';
import { startDeferredUpdates } from './deferredUpdates';
import { installObservableExtensions } from './observableExtensions';

/** Prepares Knockout for the pages. Must be called before any observables are created. */
export function startViewBinding(): void {
  startDeferredUpdates();
  installObservableExtensions();
  registerBindings();
  bindingProvider.instance = new ClassBindingProvider({
    defaultAccessor: '$root.settings',
    fallbackProvider: new bindingProvider(),
  });
}
