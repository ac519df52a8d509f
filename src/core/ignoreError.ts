import { Container } from './dependencyInjection';
import { ErrorHandler } from './errorHandler';

/** The catch handler for promises whose failure has no consequences. Unexpected errors are reported. */
export function ignoreError(error: unknown): void {
  const isObject = typeof error === 'object' && error !== null;
  Container.get(ErrorHandler).notifyError(
    isObject ? error : error == null ? undefined : new Error(String(error)),
  );
}
