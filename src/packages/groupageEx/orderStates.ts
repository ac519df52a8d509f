import { evaluateExpression } from '../../core/codeBinder';
import type { OrderStateIcon } from '../../settings/builders/orderStates';
import type { GroupageModule } from './groupageEx';
import {
  jobOrderState,
  packingId,
  pickupOrderState,
  processOrderState,
  type StateIcon,
  transactionOrderState,
  unitOrderState,
} from './icons';
import { type Item, orderStateOf } from './items';

type Field = keyof StateIcon;
/** An icon, a colour or a priority. */
type Look = string | number | undefined;
type Configured = { entries?: OrderStateIcon[] } | undefined;

/**
 * Returns the icon, colour or priority for an order state, from the first entry of the settings that defines it. If the
 * settings have no list, the built-in icons are used.
 */
function find(
  self: object,
  configured: Configured,
  icons: Partial<Record<string, StateIcon>>,
  orderState: number | string,
  field: Field,
): Look {
  const nothing = field === 'searchPrio' ? 0 : '';
  if (!configured?.entries) {
    const icon = icons[orderState];
    return icon ? icon[field] : nothing;
  }
  const state = String(orderState);
  const entry = configured.entries.find((entry) => String(entry.orderState) === state && entry[field]);
  if (!entry) return nothing;
  try {
    return evaluateExpression(String(entry[field]), { self }) || nothing;
  } catch {
    return nothing;
  }
}

/** Icons, colours and texts of order states. */
export const orderStates = {
  _findInCheckpoint(
    list: 'iconListOrderStates' | 'jobIconListOrderStates' | 'unitIconListOrderStates',
    icons: Partial<Record<string, StateIcon>>,
    checkpoint: string | undefined,
    orderState: number | string,
    field: Field,
  ): Look {
    const configured = checkpoint ? this.settings()?.[checkpoint]?.[list] : undefined;
    return find(this, configured, icons, orderState, field);
  },

  getProcessOrderStateIcon(tour: Item): Look {
    const { iconListOrderStatesProcess } = this.settings() ?? {};
    return find(this, iconListOrderStatesProcess, processOrderState, orderStateOf(tour), 'icon');
  },

  getProcessOrderStateColor(orderState: number): Look {
    const { iconListOrderStatesProcess } = this.settings() ?? {};
    return find(this, iconListOrderStatesProcess, processOrderState, orderState, 'color');
  },

  getProcessOrderStateText: (tour: Item) => `orderState.process.${orderStateOf(tour)}`,

  getTransactionOrderStateIcon(orderState: number, checkpoint?: string, isPsr?: boolean): Look {
    if (isPsr) return transactionOrderState.PSR!.icon;
    const list = 'iconListOrderStates';
    return this._findInCheckpoint(list, transactionOrderState, checkpoint, orderState, 'icon');
  },

  getTransactionOrderStateColor(orderState: number, checkpoint?: string): Look {
    const list = 'iconListOrderStates';
    return this._findInCheckpoint(list, transactionOrderState, checkpoint, orderState, 'color');
  },

  getTransactionOrderStateText(stop: Item, isPsr?: boolean): string {
    if (isPsr) return 'orderState.transaction.PSR';
    const orderState = orderStateOf(stop);
    return orderState ? `orderState.transaction.${orderState}` : '';
  },

  _findForJob(job: Item, field: Field): Look {
    const orderState = orderStateOf(job);
    return this._findInCheckpoint('jobIconListOrderStates', jobOrderState, job.checkpoint, orderState, field);
  },

  getJobOrderStateIcon(job: Item): Look {
    return this._findForJob(job, 'icon');
  },

  getJobOrderStateColor(job: Item): Look {
    return this._findForJob(job, 'color');
  },

  getJobOrderStateSearchPrio(job: Item): Look {
    return this._findForJob(job, 'searchPrio');
  },

  getJobOrderStateText: (job: Item) => `orderState.job.${orderStateOf(job)}`,

  _findForUnit(unit: Item, field: Field): Look {
    const list = 'unitIconListOrderStates';
    return this._findInCheckpoint(list, unitOrderState, unit.checkpoint, orderStateOf(unit), field);
  },

  getUnitOrderStateIcon(unit: Item): Look {
    return this._findForUnit(unit, 'icon');
  },

  getUnitOrderStateColor(unit: Item): Look {
    return this._findForUnit(unit, 'color');
  },

  getUnitOrderStateText: (unit: Item) => `orderState.unit.${orderStateOf(unit)}`,

  getPickupOrderStateIcon: (task?: Item | null) => (task && pickupOrderState[orderStateOf(task)]?.icon) || '',

  getPickupOrderStateColor(task?: Item | null): Look {
    const icon = task && pickupOrderState[orderStateOf(task)];
    return icon ? icon.color : '';
  },

  getPackingIdIcon: (packing: { packingId?: string; id?: string }) =>
    packingId[packing.packingId || packing.id || '']?.icon ?? '',
} satisfies ThisType<GroupageModule>;
