/*
 * Checks the workflows and menus as plain data, without starting the app. The steps and links of
 * each workflow are turned into a graph, which is searched for dead links and then walked from
 * "start" to find steps that nothing leads to. The last test compares the links in the default
 * settings with the known routes.
 */
import { expect, test } from 'vitest';
import type { WorkflowSteps } from '../../core/workflowDefinition';
import { defaultSettings } from '../../settings/defaultSettings';
import { sharedRoutes } from '../shared/sharedScreens';
import { appinfo } from '../shared/workflows/appinfo';
import { contactSupport } from '../shared/workflows/contactSupport';
import { imageCapture } from '../shared/workflows/imageCapture';
import { resultView } from '../shared/workflows/resultView';
import { singlepage } from '../shared/workflows/singlepage';
import { routes as ownRoutes } from './registerVehicleCheck';
import { startUp } from './workflows/startUp';
import { vehicleCheckContacts } from './workflows/vehicleCheckContacts';
import { vehicleCheck } from './workflows/vehicleCheckWorkflow';
import { vehicleData } from './workflows/vehicleDataWorkflow';

const routes = [...sharedRoutes, ...ownRoutes];
const workflows: Record<string, WorkflowSteps> = { resultView, startUp, vehicleCheck };
const modules = { appinfo, contactSupport, imageCapture, singlepage, vehicleCheckContacts, vehicleData };
// Modules hold their steps behind defineWorkflow, so they are resolved here. This must happen
// before test.each below, which reads the table while the tests are being collected.
for (const [name, module] of Object.entries(modules)) workflows[name] = module.defineWorkflow();

/** The steps that can follow if the function of a step returns the id of the next one. */
const NAMED: Record<string, string[]> = {
  damageReportPrev: ['vehicleData', 'viewDamageReportCancel'],
  damageReportPrevVehicleData: ['vehicleDataPrev', 'viewDamageReportCancel'],
  getNextStepAfterCoupleNewTrailer: ['saveVehicleData', 'prev: viewVehicleData'],
  getPageBeforeSaving: ['vehicleDataPrev', 'prev:viewSignature'],
  getPrevCheckListView: ['prev:viewVehicleCheckList', 'prev:viewVehicleCheckListParts'],
  getPrevResultListView: ['viewVehicleCheckResultList', 'viewDamageReport'],
  getSavedResult: ['getRemark', 'getImage', 'getRemarkReasonCode', 'getImageReasonCode'],
  vehicleCheckListPrev: ['viewDamageReport', 'vehicleDataPrev', 'viewVehicleCheckResultListCheckCancel'],
};

const toList = (value: unknown): unknown[] => (Array.isArray(value) ? value : [value]);

/** Returns the steps that can follow each step, by its id, and the faults of the workflow. */
function readTransitions({ steps, flow }: WorkflowSteps) {
  // "start" is entered by hand, so it counts as known even if the workflow does not list it as a
  // step.
  const transitions = new Map<string, Set<string>>([['start', new Set()]]);
  for (const { id } of steps) transitions.set(id, new Set());
  const faults: string[] = [];
  // Steps that already have a link for every result. Links are read in order, so a later one for
  // the same step can never apply.
  const closed = new Set<string>();
  for (const { steps: sources, results, followStep } of flow)
    for (const source of toList(sources) as string[]) {
      // If the result itself names the next step, the possible results are the targets. For
      // "every" they cannot be read from the flow, so NAMED has to list them. A step that is
      // missing there yields "unknown", which is reported as a fault unless a step has that id.
      const named = results === 'every' ? NAMED[source] : toList(results);
      const targets = followStep === 'result' ? (named ?? ['unknown']) : [followStep];
      for (const target of targets as string[]) {
        // Both "prev:viewSignature" and "prev: viewVehicleData" occur, so blanks after the colon
        // are dropped too.
        const stepId = target.replace(/^prev: */, '');
        // "prev", "prev-1" and "self" lead to no step by name, so they add nothing to the graph.
        if (/^(prev(-\d)?|self)$/.test(stepId)) continue;
        if (!transitions.has(stepId)) faults.push(`${source}: there is no step ${stepId}`);
        transitions.get(source)?.add(stepId);
      }
      if (!transitions.has(source)) faults.push(`there is no step ${source}`);
      if (closed.has(source)) faults.push(`${source}: a link after "every" is never taken`);
      if (results === 'every') closed.add(source);
    }
  for (const { id, final } of steps)
    if (!final && !closed.has(id)) faults.push(`${id} has results without a way on`);
  return { transitions, faults };
}

test.each(Object.entries(workflows))(
  'every link in the workflow %s leads to a step, and every step can be reached',
  (_name, workflow) => {
    const { transitions, faults } = readTransitions(workflow);
    const reached = new Set(['start']);
    // A Set also visits entries that are added during the loop, so this one loop walks the whole
    // graph. Adding a known step changes nothing, so circles come to an end.
    for (const stepId of reached) for (const next of transitions.get(stepId) ?? []) reached.add(next);
    expect(faults).toEqual([]);
    expect([...transitions.keys()].filter((stepId) => !reached.has(stepId))).toEqual([]);
  },
);

test('every entry of the menus has a route', () => {
  const { startup, ...others } = defaultSettings as Record<string, Record<string, unknown>>;
  const menus: Record<string, unknown> = { startup: startup.mainpage };
  for (const [route, , , settings, params] of routes)
    if (params?.view === 'modules/menu') menus[route] = others[settings];
  // The links stand inside strings of the settings. JSON leaves single quotes as they are, so one
  // pattern finds them at any depth.
  const opened = JSON.stringify(menus).matchAll(/href: '(\w+)'/g);
  const known = routes.map(([route]) => route);
  expect(Array.from(opened, ([, route]) => route).filter((route) => !known.includes(route))).toEqual([]);
});
