/*
 * Passes requests about consignment notes to the plugin and logs their outcome. The public methods
 * other than `initialize` collect their values in one object and give it to `run`, which checks
 * for the plugin, makes the call and logs it. Without a prior `initialize` they reject with a
 * `PlatformError`.
 */
import type { EcmrPlugin } from '../../platform/plugins';
import type { DateTime } from '../core/date';
import { Service } from '../core/dependencyInjection';
import { requirePlugin, wrapPlugin } from './error';
import { createOutcomeLog } from './plugin';

const logOutcome = createOutcomeLog('device/ecmr');

/** The app that holds the electronic consignment notes. */
@Service()
export class ECMR {
  private plugin?: EcmrPlugin;

  initialize(plugin?: EcmrPlugin): void {
    this.plugin = wrapPlugin(plugin);
  }

  showECMR(documentId: string, showAsPDF: boolean): Promise<unknown> {
    // `showAsPDF` only selects the plugin's method. It is logged, but the plugin receives just the
    // id.
    return this.run('showECMR', { documentId, showAsPDF }, (plugin) =>
      showAsPDF ? plugin.showPDF({ documentId }) : plugin.show({ documentId }),
    );
  }

  /** @param isLoading true at loading, false at unloading; the same applies to the methods below */
  updateECMRArrivalTime(documentId: string, isLoading: boolean, time: DateTime): Promise<unknown> {
    // `toISOString` converts to UTC. The same object is sent and logged, so the log shows exactly
    // what the plugin received.
    const update = { documentId, isLoading, arrivalTime: time.toISOString() };
    return this.run('updateECMRArrivalTime', update, (plugin) => plugin.updateArrivalTime(update));
  }

  updateECMRDepartureTime(documentId: string, isLoading: boolean, time: DateTime): Promise<unknown> {
    const update = { documentId, isLoading, departureTime: time.toISOString() };
    return this.run('updateECMRDepartureTime', update, (plugin) => plugin.updateDepartureTime(update));
  }

  addCommentToECMR(documentId: string, text: string): Promise<unknown> {
    const comment = { documentId, text };
    return this.run('addCommentToECMR', comment, (plugin) => plugin.addComment(comment));
  }

  signECMR(documentIds: string[], driverName: string, isLoading: boolean): Promise<unknown> {
    const signing = { documentIds, driverName, isLoading };
    return this.run('signECMR', signing, (plugin) => plugin.sign(signing));
  }

  private run(
    name: string,
    values: object,
    call: (plugin: EcmrPlugin) => Promise<unknown>,
  ): Promise<unknown> {
    const describeResult = (result: unknown) => [['message', result]] as const;
    // Without a plugin `call` does not run, and the rejection is logged like a failure of the
    // plugin itself.
    const calling = requirePlugin(this.plugin).then(call);
    // The entries keep the order of the object: { documentId: '1', showAsPDF: false } is logged as
    // documentId, then showAsPDF. Undefined selects the default messages, such as "showECMR
    // successful".
    return logOutcome(name, calling, Object.entries(values), undefined, describeResult);
  }
}
