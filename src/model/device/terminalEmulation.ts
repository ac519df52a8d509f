import { Container, Inject, Service } from '../../core/dependencyInjection';
import { ignoreError } from '../../core/ignoreError';
import { Router } from '../../core/router';
import { Device } from '../../device/device';
import { ReportingLevel } from '../../device/reporting';
import { logModel } from '../modelLog';

type Payload = Record<string, unknown>;

/**
 * The workflows that the other app may start. For each parameter of a workflow, the table contains the name that the
 * intents of the other app use.
 */
const workflows: Record<string, Record<string, string>> = {
  bulkinessDoc: {
    unitRefIdLabel: 'unit',
    length: 'length',
    width: 'width',
    height: 'height',
    weight: 'weight',
    checkpoint: 'checkpoint',
  },
  loadingAreaDoc: { refNo: 'refNo', checkpoint: 'checkpoint' },
  packageDoc: {
    unitStatus: 'statusValue',
    unitRefIdLabel: 'unit',
    jobRefIdLabel: 'job',
    checkpoint: 'checkpoint',
    orderCode: 'orderCode',
  },
  activitySetStatus: { value: 'value', text: 'text', remark: 'remark' },
};

const IN_BACKGROUND = 0;
const WAIT_FOR_FOREGROUND = 250;

/** Lets a terminal emulation, which is another app on the device, start workflows of this app. */
@Service()
export class TerminalEmulation {
  @Inject(() => Device) private readonly device!: Device;
  @Inject(() => Router) private readonly router!: Router;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /** Starts a workflow at the request of another app on the device. */
  onTerminalEmuIntent(intent: Payload): void {
    const log = (text: string, level = ReportingLevel.IMPORTANT, values: [string, string][] = []) =>
      logModel('_onTerminalEmuIntent', text, 'communication', values, level);
    let payload = intent;
    try {
      if (intent.data) payload = (JSON.parse(String(intent.data)) ?? {}) as Payload;
    } catch {
      log('parsing data failed');
      return;
    }
    if (payload.workflow !== 'activitySetStatus') {
      this.device.getIntoForeground().catch(ignoreError);
      if (this.device.getActivityState() === IN_BACKGROUND) {
        log('delaying terminal emulation intent - waiting until we are in foreground', ReportingLevel.NORMAL);
        setTimeout(() => this.onTerminalEmuIntent(payload), WAIT_FOR_FOREGROUND);
        return;
      }
    }
    log('incoming terminal emulation intent', ReportingLevel.NORMAL, [
      ['intentJsonBundle', JSON.stringify(payload)],
    ]);
    const workflow = Object.keys(workflows).find((name) => name === payload.workflow);
    if (!workflow) {
      log('missing workflow information');
      return;
    }
    const callParams: Payload = { calledByTerminalEmu: true };
    for (const [name, source] of Object.entries(workflows[workflow])) callParams[name] = payload[source];
    this.router.routeTo(workflow, callParams);
  }
}
