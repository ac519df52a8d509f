/*
 * Brings the ids of newly added tasks from an answer to the places that need them. A real answer
 * and the training mode both end in `saveIds`, which maps the tasks, keeps their ids, and then
 * updates first the cache and then the repository. A request that is given up keeps marks for its
 * new tasks instead. Subclasses supply the new tasks and pass their answer to `saveIdsFromAnswer`.
 */
import { Inject } from '../../../core/dependencyInjection';
import type { HostRecord } from '../../../core/objectSerializer';
import { Repository } from '../../repository/repository';
import { GroupageCache } from '../../tourData/groupageCache';
import type { GroupageOptions, HostGroupage } from '../groupageWs';
import type { HostElement, HostTasks } from '../requests/newTasks';
import { changeElements, listHostIds, refusedTaskMarks } from './hostIds';
import { HostIdTask } from './hostIdTask';
import { listNewIds } from './newTaskParts';
import { IncompleteAnswerError, type StoredRequest } from './wsqTask';

export interface AddingParameters {
  params: StoredRequest;
  webserviceInterface?: string;
}

/** The base class of requests that add tasks made on the device, and keep the ids that the back-end gives them. */
export abstract class AddingTask extends HostIdTask<void, AddingParameters> {
  @Inject(() => GroupageCache) readonly groupageCache!: GroupageCache;
  @Inject(() => Repository) readonly repository!: Repository;

  protected abstract readonly newTasks: HostTasks;

  override onGivenUp(): void {
    this.keep(refusedTaskMarks(listNewIds(this.newTasks)));
  }

  override executeTrainingMode(): Promise<void> {
    return this.saveInventedIds(this.newTasks);
  }

  /**
   * An answer without `GroupageService` is rejected before anything is kept or updated.
   */
  protected async saveIdsFromAnswer(answer?: { GroupageService?: HostGroupage }): Promise<void> {
    if (!answer?.GroupageService) throw new IncompleteAnswerError('The answer has no ids for the new tasks');
    await this.saveIds(answer.GroupageService);
  }

  /** Assigns invented ids to the tasks, because nothing is sent in training mode. */
  private saveInventedIds(tasks: HostTasks): Promise<void> {
    // The ids derive from the mapping id, so they differ wherever the mapping ids do: `J1` gets
    // `TMT-J1`, `TMR-J1` and `TMG-J1`.
    const named = changeElements(
      tasks,
      (element: HostElement): HostRecord => ({
        ...element,
        TaskId: `TMT-${element.MappingId}`,
        RefId: `TMR-${element.MappingId}`,
        TaskGroupId: `TMG-${element.MappingId}`,
      }),
    );
    return this.saveIds(named as HostGroupage, { notExtended: true });
  }

  private async saveIds(tasks: HostGroupage, options?: GroupageOptions): Promise<void> {
    // `keepMappingId` comes after the spread, so no caller can switch it off.
    const set = this.groupageWs.mapGroupageData(tasks, { ...options, keepMappingId: true });
    this.keep(listHostIds(set));
    // Waits for the cache to be read before the ids are put into it.
    await this.groupageCache.reading;
    this.groupageCache.updateHostTaskIds(set);
    await this.repository.updateHostTaskIds(set);
  }
}
