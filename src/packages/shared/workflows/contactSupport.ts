/*
 * Lets the driver write to the support team from a page. Leaving the page with "next" starts the
 * upload of the log of the last two days and opens a mailto address that holds the message and
 * data about the device. Any other result of the page ends the workflow with "abort", and nothing
 * is sent.
 */
import { observable } from 'knockout';
import { moment } from '../../../core/date';
import { ignoreError } from '../../../core/ignoreError';
import type { ModuleDefinition } from '../../../core/workflowDefinition';
import { finalStep, functionSteps, links, viewStep } from '../../../core/workflowTable';
import { deployment } from '../../../settings/deployment';
import type { BaseVm } from '../../../viewmodel/baseVm';

const SUBJECT = 'Morvell-App';
/**
 * A mailto address expects line breaks in the body as %0D%0A, which `encodeURIComponent` makes of
 * these two characters.
 */
const LINE_END = '\r\n';

function writeMail({ software, device }: BaseVm, message: string): string {
  const facts: [name: string, value: string][] = [
    ['App Version', software.appVersion],
    ['Unique Device ID', device.uniqueDeviceId],
    ['User Agent', navigator.userAgent],
  ];
  // The device may not know these two values. Their lines are then left out, so that the mail has
  // no empty entries.
  if (device.osVersionString) facts.push(['OS Version', device.osVersionString]);
  if (device.androidSecurityPatch) facts.push(['Security Patch', device.androidSecurityPatch]);
  const lines = [
    'Hallo MOX-Support,',
    '',
    'Beschreibung/Description:',
    '',
    ...message.split(/\r?\n/),
    '',
    ...facts.map(([name, value]) => `${name}: ${value}`),
    '',
  ];
  return lines.join(LINE_END);
}

const makeSupport = (viewmodel: BaseVm) => {
  const supportMessage = observable('');
  const sendMessage = () => {
    const { software } = viewmodel;
    // Nobody waits for the upload, and its failure is ignored, so the e-mail opens even without a
    // network.
    software.sendReports(moment().subtract(2, 'days')).catch(ignoreError);
    const body = writeMail(viewmodel, supportMessage());
    // Both parts are encoded, since a "&" or "#" typed by the driver would otherwise cut the
    // message short.
    const query = `subject=${encodeURIComponent(SUBJECT)}&body=${encodeURIComponent(body)}`;
    software.launchApplicationByUri(`mailto:${deployment.supportEmail}?${query}`);
    return true;
  };
  return { supportMessage, sendMessage };
};

/** A message to the support team: the log goes to the back-end, the message into the phone's e-mail app. */
export const contactSupport: ModuleDefinition = {
  extendViewmodel: makeSupport,
  defineWorkflow: () => ({
    steps: [
      viewStep('view', 'modules/contactSupport'),
      ...functionSteps<ReturnType<typeof makeSupport>>({ send: (viewmodel) => viewmodel.sendMessage() }),
      finalStep,
    ],
    flow: links(
      ['start', 'every', 'view'],
      ['view', 'next', 'send'],
      ['view', 'every', 'finish', 'abort'],
      ['send', 'every', 'finish', 'next'],
    ),
  }),
};
