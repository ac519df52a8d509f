import { evaluateExpression } from '../../core/codeBinder';
import { type DateTime, moment } from '../../core/date';
import type { CheckResult } from '../../masterData/inputProcessor';
import type { BaseVm } from '../baseVm';
import type { RegistrationFields } from '../registration/fields';

/** The result of checking a scanned or typed text by the rules. */
type Barcode = Pick<CheckResult, 'valid' | 'dataType' | 'output'>;

interface Inputs {
  now: DateTime;
  label?: string | null;
}

/** A placeholder and the function that reads its value. If that returns null or undefined, the placeholder stays. */
type Placeholder = [name: string, read: (vm: BaseVm, inputs: Inputs) => unknown];

const registered =
  (name: keyof RegistrationFields): Placeholder[1] =>
  ({ registration }) =>
    registration[name]() ?? '';

const LICENCE_LENGTH = 13;

function readLicence(vm: BaseVm, inputs: Inputs): string | undefined {
  const [vehicle] = vm.mdVehicle.filterByKeyValue('No', registered('vehicleNo')(vm, inputs));
  return vehicle?.RegistrationNo ? String(vehicle.RegistrationNo).padEnd(LICENCE_LENGTH) : undefined;
}

/** Placeholders, in the order in which they are filled. Only the first occurrence of each is replaced. */
const placeholders: readonly Placeholder[] = [
  ['$LABEL$', (_, { label }) => label],
  ['$UNIQUE_ID$', (vm) => vm.generateUniqueId()],
  ['$DATE$', (_, { now }) => now.format('DDMMYYYY')],
  ['$TIME$', (_, { now }) => now.format('HHmmss')],
  ['$DEVICEID$', registered('deviceId')],
  ['$DRIVERID$', registered('driverId')],
  ['$CODRIVERID$', registered('coDriverId')],
  ['$VEHICLEID$', registered('vehicleNo')],
  ['$VEHICLEREGID$', registered('vehicleRegNo')],
  ['$DRAVIKLICENCE$', readLicence],
  ['$TOURID$', registered('tourNo')],
  ['$BRANCH$', registered('branch')],
  ['$SUBCONTRACTOR$', registered('subcontractorNo')],
  ['$HUBID$', registered('hubId')],
];

/** A placeholder such as "$DATETIMEFORMAT(YYYY-MM)$". */
const DATE_FORMAT = /\$DATETIMEFORMAT\(([^$]*)\$/g;

/** Labels and ids for records that are created on the device. */
export const idTemplates = {
  /**
   * Fills a template of the settings. It may also be an expression that returns the template.
   *
   * @param barcode the checked text, which such an expression can use
   */
  generateIdFromTemplate(
    template: unknown,
    label?: string | null,
    barcode?: Barcode | null,
    consigneeBarcode?: Pick<Barcode, 'output'> | null,
  ): string {
    if (typeof template !== 'string' || !template) return '';
    const scanned = barcode ?? { valid: true, dataType: '', output: { id: label ?? '' } };
    const text = this._fillPlaceholders(this._evaluateTemplate(template, scanned), label);
    const shipmentNo = consigneeBarcode?.output?.id;
    return consigneeBarcode?.output ? text.replace('$CONSIGNEE_SHIPMENTNO$', () => shipmentNo ?? '') : text;
  },

  /** Fills the placeholders in all texts of an object, in place. */
  replaceAllStringsInObject<T extends object>(object: T): T {
    for (const [name, value] of Object.entries(object))
      if (typeof value === 'string' && value)
        Object.assign(object, { [name]: this._fillPlaceholders(value, value) });
    return object;
  },

  /**
   * Evaluates a template that is an expression. Returns the template unchanged if it is not an expression, or if the
   * result is not a text.
   */
  _evaluateTemplate(template: string, barcode: Barcode): string {
    try {
      const value = evaluateExpression(template, { self: this, barcode });
      return typeof value === 'string' && value ? value : template;
    } catch {
      return template;
    }
  },

  /**
   * Fills the placeholders. `replace` gets functions instead of texts, because it would interpret a "$&" in a typed
   * text.
   */
  _fillPlaceholders(template: string, label?: string | null): string {
    const inputs = { now: moment(), label };
    return placeholders
      .filter(([name]) => template.includes(name))
      .reduce((text, [name, read]) => {
        const value = read(this, inputs);
        return value == null ? text : text.replace(name, () => String(value));
      }, template)
      .replace(DATE_FORMAT, (_, format) => inputs.now.format(format.replace(/\)$/, '').trim()));
  },
} satisfies ThisType<BaseVm>;
