import { Container } from './dependencyInjection';
import { ErrorHandler } from './errorHandler';

/** The catch handler for failures that are only to be reported. */
export function ignoreError(error: unknown): void {
  const isObject = typeof error === 'object' && error !== null;
  Container.get(ErrorHandler).notifyError(
    isObject ? error : error == null ? undefined : new Error(String(error)),
  );
}
