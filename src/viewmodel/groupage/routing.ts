import type { Task } from '../../model/data/groupage/taskTypes';
import { ReceiverRouting } from '../../model/data/receiverRouting';
import type { BaseTaskStatus } from '../../model/data/status/taskStatus';
import type { GroupageVm } from '../groupageVm';
import { evaluate } from './evaluate';

/** The routing in a status. Tours and stops have none. */
interface Routed {
  receiverRouting?: ReceiverRouting | null;
}

const relationsOf = (status: BaseTaskStatus) => (status as Routed).receiverRouting?.relationList ?? [];

/**
 * The routing of consignments and packages: a postcode, a country, and a list of texts, which are called relations
 * here. There is one relation of each kind.
 */
export const routing = {
  /** Sets a relation, the postcode and the country. Returns whether any of them was given. */
  setOrAddRelation(
    task: Task,
    recType?: string | null,
    value?: string | null,
    postcode?: string | null,
    country?: string | null,
  ): boolean {
    const hasRelation = !!recType && !!value;
    if (!task.checkpoint || !(hasRelation || postcode || country)) return false;
    const status = task.currentStatus as Routed;
    const given = status.receiverRouting;
    const route = given instanceof ReceiverRouting ? given : new ReceiverRouting();
    if (postcode) route.postcode = postcode;
    if (country) route.country = country;
    if (hasRelation) {
      const relation = route.relationList.find((entry) => entry.recType === recType);
      if (relation) relation.value = value;
      else route.relationList.push({ recType, value });
    }
    status.receiverRouting = route;
    return true;
  },

  /** Deletes a relation. Returns false if the task only has relations of other kinds. */
  deleteRelation(task: Task, recType: string): boolean {
    if (!task.checkpoint) return false;
    const relations = relationsOf(task.currentStatus);
    if (relations.length === 0) return true;
    const index = relations.findIndex((relation) => relation.recType === recType);
    if (index >= 0) relations.splice(index, 1);
    return index >= 0;
  },

  /** @param source "target" returns the planned relation */
  getRelationLabel(task: Task, recType: string, source?: string): string {
    const status = source === 'target' ? task.target : task.currentStatus;
    return relationsOf(status).find((relation) => relation.recType === recType)?.value ?? '';
  },

  /** Shows the result of an expression. Without an expression, nothing is shown. Returns the shown object, or false. */
  getRoutingInformationObject(task: Task, expression?: string): object | false {
    const shown = this.routingInformationObject;
    if (typeof expression !== 'string' || !expression) shown(null);
    else {
      const failed = {};
      const found = evaluate(
        expression,
        { self: this.baseVm, item: task },
        'getRoutingInformationObject',
        'routingInformation Syntax: ',
        failed,
      );
      if (found === failed) shown(null);
      else if (found && !this.baseVm.isEquivalent(found, shown.peek())) shown(found);
    }
    const current = shown.peek();
    return typeof current === 'object' && current !== null ? current : false;
  },
} satisfies ThisType<GroupageVm>;
