/*
 * Shows the stored name and ID of the customer on one page. The workflow first copies both
 * settings into observables, then opens the page, and each result of the page ends the workflow.
 */
import { type Observable, observable } from 'knockout';
import type { ModuleDefinition } from '../../../core/workflowDefinition';
import { finalStep, functionSteps, links, viewStep } from '../../../core/workflowTable';
import type { BaseVm } from '../../../viewmodel/baseVm';

interface Appinfo {
  customerName: Observable<string>;
  customerId: Observable<string>;
  getCustomerInfo(): boolean;
}

/** The page with the data that the support team asks for. */
export const appinfo: ModuleDefinition = {
  extendViewmodel: (viewmodel: BaseVm): Appinfo => {
    const customerName = observable('');
    const customerId = observable('');
    // Reads the settings when the step runs, not when the view model is extended, so the page gets
    // the values of that moment. A setting without a value becomes an empty text.
    const getCustomerInfo = () => {
      customerName(viewmodel.getSettings('customer.name') ?? '');
      customerId(viewmodel.getSettings('customer.id') ?? '');
      return true;
    };
    return { customerName, customerId, getCustomerInfo };
  },
  defineWorkflow: () => ({
    steps: [
      ...functionSteps<Appinfo>({ getCustomerInfo: (viewmodel) => viewmodel.getCustomerInfo() }),
      viewStep('viewAppinfo', 'modules/appinfo'),
      finalStep,
    ],
    flow: links(
      ['start', 'every', 'getCustomerInfo'],
      ['getCustomerInfo', 'every', 'viewAppinfo'],
      ['viewAppinfo', 'every', 'finish'],
    ),
  }),
};
