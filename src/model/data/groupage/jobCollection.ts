/*
 * Derives totals and searches from the consignments in a list: appointments, weight, transport
 * units, references and rating codes. The class stores no results of its own, so each call works
 * on the current elements. The appointment searches can also run over another list of jobs that
 * the caller passes.
 */
import type { Appointment } from '../status/jobStatus';
import type { Job } from '../task/job';
import { gather } from '../task/relatives';
import { type AppointmentFilters, earliestAppointment, latestAppointment } from './appointments';
import { customReferences } from './customReferences';
import { TaskCollection } from './taskCollection';

export class JobCollection extends TaskCollection<Job> {
  getYoungestAppointment(
    jobs: readonly Job[] | null = this,
    checkpoint?: string,
    filters?: AppointmentFilters | null,
    isReminder?: boolean,
    byPeriodEnd = false,
  ): Appointment | null {
    // The default parameter only covers `undefined`; `??` makes an explicit `null` mean the whole
    // collection too.
    return earliestAppointment(jobs ?? this, { checkpoint, filters, isReminder, byPeriodEnd });
  }

  getLatestAppointment(
    jobs: readonly Job[] | null = this,
    checkpoint?: string,
    filters?: AppointmentFilters | null,
    isReminder?: boolean,
    byPeriodEnd = true,
  ): Appointment | null {
    // Unlike the search for the earliest appointment, this one has `byPeriodEnd` on by default.
    return latestAppointment(jobs ?? this, { checkpoint, filters, isReminder, byPeriodEnd });
  }

  countJobWeight(): number {
    // A missing or NaN weight counts as 0, so one such job does not spoil the sum.
    return this.reduce((sum, job) => sum + (job.target.weight || 0), 0);
  }

  /** Returns how many transport units there are of each type. */
  getSumOfUnits(): Record<string, { value: number }> {
    // Without a prototype, a type named like an inherited member, such as "constructor", still
    // starts at 0.
    const sums: Record<string, { value: number }> = Object.create(null);
    for (const job of this) {
      for (const { transportUnitType, numberOfTransportUnits } of job.target.positionInfo) {
        sums[transportUnitType] ??= { value: 0 };
        // Positions of 2 and 3 units of the same type give one entry with the value 5.
        sums[transportUnitType].value += numberOfTransportUnits;
      }
    }
    return sums;
  }

  getCustomReferenceByRecType(recType: string, scannedOnly?: boolean): string[] {
    return customReferences(this, recType, scannedOnly);
  }

  getSatisfactionRatingList(): string[] {
    // Ratings without a code are left out.
    const codesOf = (job: Job) => job.target.satisfactionRating.map(({ code }) => code).filter(Boolean);
    return gather([] as string[], this, codesOf);
  }
}
