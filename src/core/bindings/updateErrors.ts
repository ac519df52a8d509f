import ko, { type BindingContext, type BindingHandler, bindingProvider, ignoreDependencies } from 'knockout';

const updateHooked = Symbol('updateHooked');
type HookedHandler = BindingHandler & { [updateHooked]?: true };

/** The expression of a binding, as the framework compiled it. */
function findExpression(name: string, element: Node, context: BindingContext): string {
  try {
    const accessors = ignoreDependencies(() =>
      bindingProvider.instance.getBindingAccessors(element, context),
    );
    return accessors[name] ? String(accessors[name]) : '<unknown>';
  } catch {
    return '<unknown>';
  }
}

/** Makes the error of a failing update name its binding: it may come long after the page was bound. */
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
        if (error instanceof Error) {
          const expression = findExpression(name, element, context);
          error.message = `Unable to process binding update "${name}: ${expression}"\nMessage: ${error.message}`;
        }
        throw error;
      }
    };
    return handler;
  };
}
