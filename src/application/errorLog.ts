/*
 * Reports unexpected errors as critical log entries and flushes the log after each of them, and
 * once more when the page is left.
 */
import { Container } from '../core/dependencyInjection';
import { ErrorHandler, type MOXError } from '../core/errorHandler';
import { Reporting, ReportingLevel } from '../device/reporting';

const LONGEST_MESSAGE = 524_288;

/**
 * The dots count towards the limit: a longer text keeps 524,285 characters and gets three dots,
 * which makes 524,288 again.
 */
const cut = (text: string): string =>
  text.length > LONGEST_MESSAGE ? `${text.slice(0, LONGEST_MESSAGE - 3)}...` : text;

/** Writes every unexpected error to the log at once, in case the app ends because of it. */
export function logErrors(): void {
  const reporting = Container.get(Reporting);
  Container.get(ErrorHandler).onError((error: MOXError) => {
    reporting.report(
      ReportingLevel.CRITICAL,
      'application',
      'application/application',
      'initializeErrorEvents',
      'Global error or exception',
      [
        ['detection', error.detectionSource],
        ['description', error.description],
        ['message', cut(error.message)],
        ['stack', error.stack],
        ['sourcefile', error.sourcefile],
        ['lineno', error.lineno],
        ['colno', error.colno],
      ],
      'MOXCNTRLSYNC',
    );
    // Without this, the entry could still be in the buffer when the app ends.
    reporting.flushBuffer();
  });
  window.addEventListener('beforeunload', () => reporting.flushBuffer());
}
