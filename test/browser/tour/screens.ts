/*
 * Builds two Knockout screens, a list of stops and a scan page, and the workflows that drive them.
 * A click in the list ends its view step with the result 'stop' and passes the task's id, which
 * the second workflow reads from its call parameters. Both workflows load their tasks in a first
 * function step, before any template binds to them.
 */
import { observable } from 'knockout';
import { dayTour } from '../../../backend/tours';
import { moment } from '../../../src/core/date';
import { registerModule, registerRoutes, registerTemplate } from '../../../src/core/userPackage';
import { taskLevels } from '../../../src/model/data/taskLevel';
import { registerSharedTemplates } from '../../../src/packages/shared/templates';
import type { BaseVm } from '../../../src/viewmodel/baseVm';

/**
 * The caption is a Knockout expression, not plain text, so fixed words need quotes of their own,
 * as in 'Tour ' below. Content and footer are inserted as markup.
 */
const page = (caption: string, content: string, footer: string): string => `
  <div>
    <span data-mox-template-def="header-caption" data-bind="text: ${caption}"></span>
    <div data-mox-include="modules/header"></div>
    <div class="mox-page-content">${content}</div>
    <div data-mox-template-def="footer-navbar">${footer}</div>
    <div data-mox-include="modules/footer"></div>
  </div>`;

/** Returns the row of a task, with its status if it has had one since it was planned. */
const row = (name: string, click: string): string => `
  <a class="mox-row" data-bind="click: ${click}">
    <span class="mox-row-text" data-bind="text: [${name}, currentStatus.master.text].filter(Boolean).join(' · ')"></span>
    <span class="mox-mark" data-bind="css: currentStatus.orderState >= 1090 ? 'mox_icons_ok mox-green' : ''"></span>
  </a>`;

function registerScreens(): void {
  registerSharedTemplates();
  const stops = `<div class="mox-list" data-bind="foreach: groupage.data().tra">
    ${row("positionNo + '. ' + target.address.name1", "function () { $root.step('stop', { stop: taskRefId }) }")}</div>`;
  registerTemplate('tour/list', page("'Tour ' + groupage.data().pro()[0].target.refIdLabel", stops, ''));

  // Knockout applies bindings in the order they are written, so the value binding has stored the
  // new text in scanned before scan() reads it.
  const scan = `
    <input class="mox-edit" placeholder="Barcode" data-bind="value: scanned, event: { change: scan }">
    <div class="mox-list" data-bind="foreach: groupage.getFlatEditListArray('job,uni')">
      ${row('target.refIdLabel', 'function () { meta.switchExtended() }')}</div>`;
  const ok = '<a class="mox_icons_ok" data-bind="click: next"></a>';
  registerTemplate('tour/stop', page('groupage.data().tra()[0].target.address.name1', scan, ok));
}

/** Registers a list of the stops, and a page on which the driver scans the packages of a stop. */
export function registerTour(): void {
  registerScreens();
  // The third entry of a route has to match the name under which a module is registered below.
  registerRoutes(['startup', 'Tour', 'tourListWf', 'tour'], ['stop', 'Stop', 'tourStopWf', 'tour']);

  registerModule('tourListWf', () => ({
    extendViewmodel: ({ groupage }: BaseVm) => ({
      async readTour() {
        await groupage.getData('pro', dayTour.id, taskLevels);
        await groupage.beginProcessing();
      },
    }),
    // The last flow entry takes both the end of 'read' and the return from 'stop' to the list, so
    // the tour is read once, when the workflow starts.
    defineWorkflow: () => ({
      steps: [
        { id: 'read', type: 'functionStep', params: { func: 'readTour()' } },
        { id: 'list', type: 'viewStep', params: { template: "'tour/list'" } },
        { id: 'stop', type: 'moduleStep', params: { route: "'stop'" } },
      ],
      flow: [
        { steps: 'start', results: 'every', followStep: 'read' },
        { steps: 'list', results: 'stop', followStep: 'stop' },
        { steps: 'every', results: 'every', followStep: 'list' },
      ],
    }),
  }));

  registerModule('tourStopWf', () => ({
    extendViewmodel: ({ groupage, callParams }: BaseVm) => {
      const scanned = observable('');
      return {
        scanned,
        async readStop() {
          await groupage.getData('tra', callParams.stop, taskLevels);
          // Collapses every consignment except the first, which keeps the state it was loaded
          // with.
          for (const job of groupage.data().job().slice(1)) job.meta.extended(false);
          await groupage.beginProcessing();
        },
        async scan() {
          // Only packages are searched. An unknown barcode changes no status, but the input is
          // still emptied for the next scan.
          for (const unit of groupage.findBarcodeInData(scanned(), 'uni') ?? [])
            groupage.setStatus(unit, moment(), 'C50');
          scanned('');
          await groupage.saveData();
          // Works from the bottom up: consignments take their status from the packages first, then
          // stops from the consignments. In the reverse order a stop would follow a status that is
          // out of date.
          await groupage.followStatus('job', 'uni');
          await groupage.followStatus('tra', 'job');
        },
        end: () => groupage.endProcessing(),
      };
    },
    // Runs straight through: whatever result the scan page gives, the final step ends the
    // processing that readStop() began.
    defineWorkflow: () => ({
      steps: [
        { id: 'read', type: 'functionStep', params: { func: 'readStop()' } },
        { id: 'scan', type: 'viewStep', params: { template: "'tour/stop'" } },
        { id: 'end', type: 'functionStep', params: { func: 'end()' }, final: true },
      ],
      flow: [
        { steps: 'start', results: 'every', followStep: 'read' },
        { steps: 'read', results: 'every', followStep: 'scan' },
        { steps: 'scan', results: 'every', followStep: 'end' },
      ],
    }),
  }));
}
