/*
 * Builds the JSON texts for the fields of statuses, drivers, vehicles and other records that have
 * no column of their own. For statuses, the table `statusKeys` decides which fields are written,
 * under which name and on which condition. The other records list their fields here and drop falsy
 * values. If nothing remains, the result is null instead of an empty object.
 */
import { isTruthy, keep } from '../../core/fields';
import type { AddInfo } from '../data/addInfo';
import type { Driver } from '../data/driver';
import { isInitialized } from '../data/lazy';
import type { JobStatus } from '../data/status/jobStatus';
import type { ProcessStatus } from '../data/status/processStatus';
import type { BaseTaskStatus } from '../data/status/taskStatus';
import type { TransactionStatus } from '../data/status/transactionStatus';
import type { UnitStatus } from '../data/status/unitStatus';
import type { Transaction } from '../data/task/transaction';
import { forLevels, type TaskLevel } from '../data/taskLevel';
import type { Vehicle } from '../data/vehicle';
import { toJsonColumn } from './jsonColumn';
import { archiveLists } from './mapping/registrationColumns';
import { type Condition, never, type StatusKey, statusKeys } from './mapping/statusKeys';
import type { Repository } from './repository';

/**
 * Which fields of a status are stored: the fields that the back-end plans, the fields that the driver enters, or both.
 */
export type StatusPart = 'planned' | 'entered' | 'all';

/**
 * A status key begins with two conditions, the first for planned and the second for entered
 * values. For 'all' it is enough that one of them accepts the value.
 */
const conditions: Record<StatusPart, (key: StatusKey) => Condition> = {
  planned: ([planned]) => planned,
  entered: ([, entered]) => entered,
  all:
    ([planned, entered]) =>
    (value) =>
      planned(value) || entered(value),
};

/**
 * The fourth element of a key is the member of the status if it differs from the name in the JSON
 * text. Keys whose condition is `never` are left out. For 'all' the condition is a new function,
 * so no key is left out here and the check of the value decides.
 */
const listKeys = (part: StatusPart) =>
  forLevels((level) =>
    Object.entries(statusKeys[level])
      .map(([name, key]) => ({ name, field: key[3] ?? name, isStored: conditions[part](key) }))
      .filter(({ isStored }) => isStored !== never),
  );

/**
 * The lists depend only on constant tables, so they are built once and reused for every status.
 */
const keys = { planned: listKeys('planned'), entered: listKeys('entered'), all: listKeys('all') };

export function toStatusText(level: TaskLevel, status: BaseTaskStatus, part: StatusPart): string | null {
  const stored: Record<string, unknown> = {};
  for (const { name, field, isStored } of keys[part][level]) {
    // Some members are created when they are first read. If that has not happened yet, they are empty.
    const value = isInitialized(status, field) ? status[field as keyof BaseTaskStatus] : undefined;
    if (isStored(value)) stored[name] = value;
  }
  return toJsonColumn(stored);
}

/** Functions that return the text of the column `json_obj`, which has all fields without a column of their own. */
export const jsonObjects = {
  _generateProStatusJsonObj(status: ProcessStatus): string | null {
    return toStatusText('pro', status, 'entered');
  },

  _generateTraStatusJsonObj(status: TransactionStatus): string | null {
    return toStatusText('tra', status, 'entered');
  },

  _generateJobStatusJsonObj(status: JobStatus): string | null {
    return toStatusText('job', status, 'entered');
  },

  _generateUniStatusJsonObj(status: UnitStatus): string | null {
    return toStatusText('uni', status, 'entered');
  },

  // Falsy values are dropped, so `etaShown: false` is stored like a missing value.
  _generateTraTaskJsonObj({ etaData, etaShown }: Transaction): string | null {
    return toJsonColumn(keep(isTruthy, { etaData, etaShown }));
  },

  _generateAddInfoJsonObj({ signerAuthorizationCode }: AddInfo): string | null {
    return toJsonColumn(keep(isTruthy, { signerAuthorizationCode }));
  },

  // The licence check is flattened into two fields of its own. Without a check or an archive log,
  // the optional chaining gives undefined and the fields are dropped.
  _generateDriverJsonObj(driver: Driver): string | null {
    const { signature, preferredLanguage, driverLicenseCheck, tachoArchiveLog } = driver;
    const fields: Record<string, unknown> = {
      signature,
      preferredLanguage,
      driverLicenseCheckAppointment: driverLicenseCheck?.appointment,
      driverLicenseCheckSeverity: driverLicenseCheck?.severity,
    };
    // The key is the name in the JSON text, and the first element of the entry is the member of
    // `tachoArchiveLog`.
    for (const [name, [list]] of Object.entries(archiveLists)) fields[name] = tachoArchiveLog?.[list];
    return toJsonColumn(keep(isTruthy, fields));
  },

  _generateVehicleJsonObj({ vehicleExternalNo, fleets }: Vehicle): string | null {
    return toJsonColumn(keep(isTruthy, { vehicleExternalNo, fleets }));
  },
} satisfies ThisType<Repository>;
