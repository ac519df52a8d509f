import ko, { type BindingContext, type BindingHandler, bindingProvider, ignoreDependencies } from 'knockout';
import { reportSettingFault } from './settingFaults';

const updateHooked = Symbol('updateHooked');
type HookedHandler = BindingHandler & { [updateHooked]?: true };

/** Returns the accessor that was made for a binding of the element, or undefined if there is none. */
function findAccessor(name: string, element: Node, context: BindingContext): object | undefined {
  try {
    return ignoreDependencies(() => bindingProvider.instance.getBindingAccessors(element, context))?.[name];
  } catch {
    return undefined;
  }
}

/**
 * Adds the name of the binding to the error of a failing update, which may happen long after the page was bound. If the
 * binding is from the settings, the error is only reported, and the page still works.
 */
export function nameBindingsInUpdateErrors(): void {
  const getBindingHandler = ko.getBindingHandler;
  ko.getBindingHandler = (name) => {
    const handler: HookedHandler | undefined = getBindingHandler(name);
    const update = handler?.update;
    if (!update || handler[updateHooked]) return handler as BindingHandler;
    handler[updateHooked] = true;
    handler.update = function (this: unknown, element, valueAccessor, allBindings, viewModel, context) {
      try {
        update.call(this, element, valueAccessor, allBindings, viewModel, context);
      } catch (error) {
        const accessor = findAccessor(name, element, context);
        const place = `Unable to process binding update "${name}: ${accessor ?? '<unknown>'}"`;
        if (accessor && 'isFromSettings' in accessor) {
          reportSettingFault(error, place);
          return;
        }
        if (error instanceof Error) error.message = `${place}\nMessage: ${error.message}`;
        throw error;
      }
    };
    return handler;
  };
}
