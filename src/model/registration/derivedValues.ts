import { CodeBinder, type Evaluator } from '../../core/codeBinder';
import { Container } from '../../core/dependencyInjection';
import { Reporting, ReportingLevel } from '../../device/reporting';
import type { MdSettings } from '../../masterData/mdSettings';
import { ComObject } from '../data/comObject';
import type { Registration as RegistrationRecord } from '../data/registrationRecord';
import type { Addressee } from './registrationItems';

interface Rule {
  /** Path of the setting with the expression. */
  setting: string;
  /** The function name that the log shows if the expression fails. */
  reader: string;
  /**
   * Path of the setting that decides whether a new addressee receives data. With the value "leave", it only does so if
   * the former one did.
   */
  activeSetting?: string;
}

type DerivedItem = 'vehicleNo' | 'vehicleRegNo' | 'subcontractor' | 'user' | 'branch' | 'label' | 'hubId';
type Derived = Addressee | DerivedItem;

const rules: Record<Derived, Rule> = {
  comObj: {
    setting: 'core.registration.comObj',
    reader: '_updateComObj',
    activeSetting: 'core.registration.comObjActive',
  },
  hubComObj: { setting: 'hub.comObj', reader: '_updateHubComObj', activeSetting: 'hub.hubComObjActive' },
  rerouteComObj: {
    setting: 'core.registration.rerouteComObj',
    reader: '_updateRerouteComObj',
    activeSetting: 'core.registration.rerouteComObjActive',
  },
  vehicleNo: { setting: 'core.registration.vehicleNo', reader: '_updateVehicleNo' },
  vehicleRegNo: { setting: 'core.registration.vehicleRegNo', reader: '_updateVehicleRegNo' },
  subcontractor: { setting: 'core.registration.subcontractorNo', reader: '_updateSubcontractor' },
  user: { setting: 'core.registration.userName', reader: '_updateUserName' },
  branch: { setting: 'core.registration.branch', reader: '_updateBranch' },
  label: { setting: 'core.registration.label', reader: '_updateLabel' },
  hubId: { setting: 'hub.hubId', reader: '_updateHubId' },
};

/**
 * Values that expressions of the settings compute from a registration. The expressions use the names of the record's
 * members.
 */
export class DerivedValues {
  private readonly evaluators: Partial<Record<Derived, Evaluator>> = {};

  constructor(
    private readonly record: RegistrationRecord,
    private readonly settings: MdSettings,
  ) {}

  /** Compiles the expressions. If one is invalid, the former one stays in use. */
  compile(): void {
    const codeBinder = Container.get(CodeBinder);
    for (const name of Object.keys(rules) as Derived[]) {
      const text = this.settings.getSettings(rules[name].setting) as string;
      this.run('_onSettingsChanged', () => {
        this.evaluators[name] = text ? codeBinder.createBinding(text, this.record) : undefined;
      });
    }
  }

  /** Returns the value to register. This is the entered value, unless an expression returns another one. */
  derive(name: DerivedItem, value: string): string {
    const evaluator = this.evaluators[name];
    if (!evaluator) return value;
    this.record.fromDialogInput = value;
    return String(this.run(rules[name].reader, evaluator) ?? value);
  }

  /**
   * Returns the addressee for the present record, or undefined if there is no expression for it or the expression
   * fails.
   */
  deriveAddressee(name: Addressee): ComObject | undefined {
    const { reader, activeSetting = '' } = rules[name];
    const evaluator = this.evaluators[name];
    const addressee = evaluator && this.run(reader, () => new ComObject(evaluator()));
    if (addressee && this.settings.getSettings(activeSetting) === 'leave')
      addressee.active = this.record[name].active;
    return addressee;
  }

  private run<T>(reader: string, action: () => T): T | undefined {
    try {
      return action();
    } catch (error) {
      const text = error instanceof Error ? error.message : String(error);
      const tags = ['registration', 'settings'];
      Container.get(Reporting).report(ReportingLevel.CRITICAL, tags, 'model/registration', reader, text);
      return undefined;
    }
  }
}
