import { ignoreError } from '../../core/ignoreError';
import { type ExpressionReader, evaluateSetting } from '../../core/settingsExpression';
import type { GeoFenceTableEntry } from './geoFenceEntry';
import type { GeoFenceMonitor } from './geoFenceMonitor';

/**
 * A workflow that the settings start at a geofence. Its members are expressions with the variables `self` and
 * `geofence`.
 */
export interface WorkflowEntry {
  /** The name of the route. */
  workflow?: string;
  callParams?: string;
  /** Whether the workflow is not started while it still runs. */
  executeOnlyOnce?: string;
}

const reader: ExpressionReader = {
  tags: 'geo',
  module: 'model/geoFenceMonitor',
  functionName: 'workflowFunction',
};

const FAILED = Symbol();

/** Reads the parameters of a call, which may be JSON text. */
function readCallParams(value: unknown): object {
  if (typeof value === 'object') return value ?? {};
  const fault = 'GeofenceWorkflowCallParams: ';
  return value ? evaluateSetting('JSON.parse(value)', { value }, { ...reader, fault }, {}) : {};
}

export const workflowEntries = {
  /** Runs the workflows one after the other. */
  async workflowFunctionQueue(
    entries: readonly WorkflowEntry[] | undefined,
    geofence: GeoFenceTableEntry | null,
  ): Promise<void> {
    for (const entry of entries ?? []) await this.workflowFunction(entry, geofence).catch(ignoreError);
  },

  /** Runs a workflow. Resolves when it has ended. */
  async workflowFunction(entry: WorkflowEntry, geofence: GeoFenceTableEntry | null): Promise<void> {
    if (!entry.workflow) return;
    if (geofence) {
      const filter = { toTime: false, tra: { taskRefId: geofence.taskIdList } };
      geofence.dataSet = this.groupageCache.getData(['pro', 'tra', 'job', 'uni'], 'tra', filter);
    }
    const call: Record<keyof WorkflowEntry, unknown> = {
      workflow: '',
      callParams: {},
      executeOnlyOnce: true,
    };
    for (const name of ['workflow', 'callParams', 'executeOnlyOnce'] as const) {
      const text = entry[name];
      const value = text ? evaluateSetting(text, { self: this, geofence }, reader, FAILED) : call[name];
      if (value === FAILED) break;
      call[name] = value;
    }
    if (!call.workflow) return;
    const route = String(call.workflow);
    this._log('workflowFunction', `${route}; callParams: ${entry.callParams}`);
    if (call.executeOnlyOnce && this._model.isWorkflowActive(route))
      this._log('workflowFunction', `Workflow: '${route}' still running`);
    else
      await this.router
        .routeTo(route, readCallParams(call.callParams))
        ?.getPromise()
        .catch(() => undefined);
  },
} satisfies ThisType<GeoFenceMonitor>;
