import { appendFileSync, existsSync, mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Registration } from './devices';
import type { BackendState } from './operation';
import type { ProcessingState, Report, ReportedStatus } from './reports';
import type { PlannedTour } from './tours';

interface Entry {
  tours?: readonly PlannedTour[];
  report?: Report;
  processing?: ProcessingState;
  registration?: [uniqueNo: string, registration: Registration];
}

/**
 * Whether a status was reported today. Earlier statuses are not restored, because the tasks have the same ids every
 * day.
 */
const isOfToday = ({ time }: ReportedStatus) => new Date(time).toDateString() === new Date().toDateString();

/**
 * Stores changed plans, registrations and the drivers' reports in a file, and restores them after a restart. If the
 * file is deleted, the day starts again.
 */
export function persistState(folder: string, { devices, dispatcher, reports, log }: BackendState): void {
  const file = join(folder, 'tours.jsonl');
  const lines = existsSync(file) ? readFileSync(file, 'utf8').split('\n').filter(Boolean) : [];
  for (const line of lines) {
    try {
      const { tours, report, processing, registration }: Entry = JSON.parse(line);
      if (tours) dispatcher.tours = tours;
      if (report) reports.addReport({ ...report, statuses: report.statuses.filter(isOfToday) });
      if (processing) reports.setProcessing(...processing);
      if (registration) devices.setRegistration(...registration);
    } catch (error) {
      log(`${file} has a line that cannot be read: ${error}`);
    }
  }
  if (lines.length > 0) log(`The tours are as they were before. To begin anew, delete ${file}`);

  const write = (entry: Entry) => {
    mkdirSync(folder, { recursive: true });
    appendFileSync(file, `${JSON.stringify(entry)}\n`);
  };
  dispatcher.onPlan = (tours) => write({ tours });
  reports.onReport = (report) => write({ report });
  reports.onProcessing = (...processing) => write({ processing });
  devices.onRegistration = (...registration) => write({ registration });
}
