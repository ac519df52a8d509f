/** An example of a page with photo, remark and signature, for an app that also has a list of stops. */
import { type Observable, observable } from 'knockout';
import { registerModule, registerRoutes, registerTemplate } from '../../../src/core/userPackage';
import type { ModuleDefinition } from '../../../src/core/workflowDefinition';
import { finalStep, functionSteps, links, viewStep } from '../../../src/core/workflowTable';
import { registerTodaysStops } from '../../../src/packages/todaysStops/todaysStops';
import type { BaseVm } from '../../../src/viewmodel/baseVm';

/**
 * Its photo button leaves the step with 'photo', which the flow below links to loadPhotos. The
 * remark comes from extendViewmodel; the signature and the name of the signer belong to groupage.
 */
const page = `
  <div>
    <span data-mox-template-def="header-caption" data-bind="text: groupage.data().tra()[0].target.address.name1"></span>
    <div data-mox-include="modules/header"></div>
    <div class="mox-page-content">
      <a class="mox-btn" data-bind="click: function () { step('photo'); }">Photo</a>
      <label class="mox-label">Remark <input class="mox-edit" data-bind="textInput: remark"></label>
      <label class="mox-label">Name <input class="mox-edit" data-bind="textInput: groupage.signerName"></label>
      <canvas class="mox-edit mox-signature" width="240" height="75"
        data-bind="canvasPaint: groupage.signature, canvasPaintLength: groupage.signatureLength"></canvas>
    </div>
    <div data-mox-include="modules/footerCancelOk"></div>
  </div>`;

const delivery: ModuleDefinition = {
  // Creates a new observable on each call, so viewmodels do not share a remark.
  extendViewmodel: () => ({ remark: observable('') }),
  // The last link also serves the normal way: after begin and keepPhotos, and when the camera is
  // left without 'next', the page comes back. In that last case keepPhotos is skipped. A failing
  // begin finishes instead, as nothing was loaded to show, and an error in end returns to the
  // page.
  defineWorkflow: () => ({
    steps: [
      ...functionSteps<BaseVm & { remark: Observable<string> }>({
        // The stop and its jobs have to be loaded before their status can be set. The status set
        // here is the one that end completes.
        async begin({ groupage, callParams }) {
          await groupage.getData('tra', callParams.stop, ['tra', 'job']);
          await groupage.beginProcessing();
          groupage.setAllStatus('C50', 'job');
        },
        loadPhotos: ({ groupage, image }) =>
          image.getImagesFromItem(groupage.data().job(), 'DAMAGE', 'simpledamage'),
        keepPhotos: ({ groupage, image }) => image.saveImagesToItem(groupage.data().job()),
        // The remark and the signer have to be in the data before saveData, and the status is
        // passed on only after that. Processing ends last, so a failure before it leaves the stop
        // still in progress.
        async end({ groupage, remark }) {
          for (const { currentStatus } of groupage.data().job()) currentStatus.remark = remark();
          groupage.addSigner('signer');
          groupage.appendAddInfoToStatus('job', true, true);
          await groupage.saveData();
          await groupage.followStatus('tra', 'job');
          await groupage.endProcessing();
        },
        abort: ({ groupage }) => groupage.abortProcessing(),
      }),
      viewStep('page', 'delivery'),
      { id: 'takePhotos', type: 'workflowStep', params: { workflow: () => 'imageCaptureWf' } },
      finalStep,
    ],
    flow: links(
      ['start', 'every', 'begin'],
      ['begin', 'error', 'finish'],
      ['page', 'photo', 'loadPhotos'],
      ['loadPhotos', 'every', 'takePhotos'],
      ['takePhotos', 'next', 'keepPhotos'],
      ['page', 'next', 'end'],
      ['page', 'every', 'abort'],
      [['end', 'abort'], 'success', 'finish'],
      // If something fails, the driver returns to the page, where all entries still are.
      ['every', 'every', 'page'],
    ),
  }),
};

/** Registers the stops of today and the page of a delivery, which `routeTo('delivery', { stop })` opens. */
export function registerDelivery(): void {
  // The names have to match: 'delivery' is the template of the view step, and 'deliveryWf' ties
  // the route to the module.
  registerTodaysStops();
  registerTemplate('delivery', page);
  registerModule('deliveryWf', () => delivery);
  registerRoutes(['delivery', 'Delivery', 'deliveryWf', 'transactionList']);
}
