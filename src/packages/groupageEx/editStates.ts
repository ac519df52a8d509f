import type { Evaluator } from '../../core/codeBinder';
import { getObjectValue } from '../../core/objectPath';
import { EditState } from '../../model/utils/appConstants';
import type { GroupageModule } from './groupageEx';
import { type Items, toItems } from './items';

/** The kinds of entries for a task: the name in the settings, and the field of the status that has its edit state. */
export const editStateFields = {
  remark: 'editStateRemark',
  image: 'editStateImage',
  docImage: 'editStateDocImage',
  goodsImage: 'editStateGoodsImage',
  jobData: 'editStateJobData',
  positionInfo: 'editStatePositionInfo',
  packing: 'editStatePacking',
  packingAddress: 'editStatePackingAddress',
  packingRemark: 'editStatePackingRemark',
  payment: 'editStatePayment',
  newAppointment: 'editStateNewAppointment',
  waitingTime: 'editStateWaitingTime',
  extraServices: 'editStateExtraServices',
} as const;
export type EditStateField = keyof typeof editStateFields;

const fieldNames = Object.keys(editStateFields) as EditStateField[];

/** Returns the path from a task to the edit state. */
export const pathOf = (name: EditStateField): string => `currentStatus.${editStateFields[name]}`;

/** Edit states, the strongest first. */
const byStrength: readonly EditState[] = [
  EditState.MANDATORY,
  EditState.CALL,
  EditState.ACQUIRED,
  EditState.NO,
  EditState.OPTIONAL,
];

/** Expressions of the settings that change edit states, cached by field. False if the settings change nothing. */
export type Modifiers = Partial<Record<EditStateField, Evaluator | false>>;

const todoIcons: Partial<Record<EditState, string>> = {
  [EditState.MANDATORY]: 'mox_icons_missing_jobinfo mox-red',
  [EditState.OPTIONAL]: 'mox_icons_missing_jobinfo mox-green',
  [EditState.CALL]: 'mox_icons_missing_jobinfo mox-green',
  [EditState.ACQUIRED]: 'mox_icons_missing_jobinfo mox-green',
};

const isField = (name: string): name is EditStateField => name in editStateFields;

/** Edit states of tasks: whether the driver still has to enter something. */
export const editStates = {
  reduceEditState(states: readonly (EditState | undefined)[]): EditState {
    return byStrength.find((state) => states.includes(state)) ?? EditState.OPTIONAL;
  },

  /** Returns the expression by which the settings override the edit state of a status. */
  _getModifier(name: string): Evaluator | false {
    if (!isField(name)) return false;
    const known = this.editStateModifiers[name];
    if (known !== undefined) return known;
    const text: string | undefined = this.mdSettings.getSettings(`core.groupage.editState.${name}`);
    let modifier: Evaluator | false = false;
    // An expression that returns the state unchanged is skipped, because it would run for thousands of packages.
    if (text && text.trim() !== 'state') {
      try {
        modifier = this.codeBinder.createBinding(text, this, null, ['item', 'state']);
      } catch (error) {
        console.warn(error);
      }
    }
    this.editStateModifiers[name] = modifier;
    return modifier;
  },

  getEditStateForProp(items: Items, path: string, name: string): EditState {
    const modifier = this._getModifier(name);
    const states = toItems(items).map((item) => {
      const state: EditState | undefined = getObjectValue(item, path);
      return state && modifier ? (modifier(item, state) as EditState) : state;
    });
    return this.reduceEditState(states);
  },

  getCumulativeEditState(items: Items): EditState {
    const found = new Set<EditState | undefined>();
    const fields = fieldNames.map((name) => [editStateFields[name], this._getModifier(name)] as const);
    for (const item of toItems(items)) {
      const status = item.currentStatus as unknown as Record<string, EditState | undefined>;
      for (const [member, modifier] of fields) {
        const state = status[member];
        found.add(state && modifier ? modifier(item, state) : state);
      }
    }
    return this.reduceEditState([...found]);
  },

  getEditState(items: Items): boolean {
    const state = this.getCumulativeEditState(items);
    return state === EditState.CALL || state === EditState.MANDATORY;
  },

  /**
   * Whether the driver has to enter something.
   *
   * @param hasAcquired if true, the result is also true for an entry that the driver has already made
   * @param hasCalls if false, the result is false for the state `EditState.CALL`
   */
  checkCall(items: Items, path: string, name: string, hasAcquired?: boolean, hasCalls?: boolean): boolean {
    const state = this.getEditStateForProp(items, path, name);
    if (state === EditState.CALL) return hasCalls !== false;
    return state === EditState.MANDATORY || (state === EditState.ACQUIRED && hasAcquired === true);
  },

  getTodoIcons(task: { currentStatus?: object }): string {
    return (task.currentStatus && todoIcons[this.getCumulativeEditState(task as Items)]) || '';
  },
} satisfies ThisType<GroupageModule>;
