/** Runs in the page: a screen with data of the vehicle. The box, the scale and the back-end are simulated. */
import { observable } from 'knockout';
import { drivingTimes } from '../../../backend/drivingTimes';
import { BluetoothAdapter } from '../../../platform/testing/bluetoothAdapter';
import { createTestPlatform } from '../../../platform/testing/plugins';
import { Scale } from '../../../platform/testing/scale';
import { Container } from '../../../src/core/dependencyInjection';
import { registerModule, registerRoutes, registerTemplate } from '../../../src/core/userPackage';
import { Bluetooth } from '../../../src/device/bluetooth';
import { fromBase64, toBase64 } from '../../../src/device/periphery/scaleFrames';
import { SerialPort } from '../../../src/device/serialPort';
import { BackendQuestions } from '../../../src/model/device/backendQuestions';
import { DriveTime } from '../../../src/model/driveTime/driveTime';
import { registerSharedTemplates } from '../../../src/packages/shared/templates';
import type { BaseVm } from '../../../src/viewmodel/baseVm';
import { startPackage } from '../demo/demoPage';
import { openRepository } from '../entries';

/**
 * Builds a row with a caption and a bound value. `value` is a Knockout expression, not finished
 * text, so it can be a calculation such as `weight() + ' kg'`. It must not contain a double quote,
 * which would end the attribute.
 */
const pair = (caption: string, value: string) => `
  <div class="mox-row"><span class="mox-row-text">${caption}</span><b style="margin-right: 16px" data-bind="text: ${value}"></b></div>`;

/**
 * `dravikIsConnected` is compared as a number. At 0 the boxes that were found are listed, above 1
 * the data of the connected box is shown, and at 1 neither of them, so a box cannot be chosen
 * twice while its state is 1.
 */
const template = `
  <div>
    <span data-mox-template-def="header-caption">My vehicle</span>
    <div data-mox-include="modules/header"></div>
    <div class="mox-page-content">
      <div class="mox-list" data-bind="foreach: periphery.dravikIsConnected() > 0 ? [] : periphery.btSearchResult">
        <a class="mox-row" data-bind="click: $root.choose"><span class="mox-row-text" data-bind="text: name"></span></a>
      </div>
      <div class="mox-list" data-bind="if: periphery.dravikIsConnected() > 1">
        <div class="mox-row"><b class="mox-row-text" data-bind="text: periphery.dravikDeviceName"></b></div>
        ${pair('Driven since the last break', 'driveTime.currentDrivingPeriod')}
        ${pair('Left until the next break', 'driveTime.availableSectionDrivingPeriod')}
        ${pair('Left today', 'driveTime.availableDailyDrivingPeriod')}
        ${pair('In the shovel', "weight() + ' kg'")}
      </div>
    </div>
  </div>`;

function registerVehicle(): void {
  registerSharedTemplates();
  registerTemplate('vehicle/page', template);
  // `vehicleWf` has to be the same name here and in the registration of the module below.
  registerRoutes(['startup', 'Vehicle', 'vehicleWf', 'vehicle']);
  registerModule('vehicleWf', () => ({
    extendViewmodel: ({ periphery }: BaseVm) => {
      // Starts at 0, so the row can show `0 kg` before the first result of the scale arrives.
      const weight = observable(0);
      return {
        weight,
        // Knockout passes the clicked entry of the list as the first argument. The template has to
        // call this through `$root`, because inside `foreach` the context is the entry itself.
        choose: ({ address, name }: { address: string; name: string }) =>
          periphery.setBluetoothDevice({ address, name, btDeviceType: 'DRAVIK' }),
        async begin() {
          periphery.startBluetoothDeviceSearch();
          // Weighing begins only after the scale has been opened.
          await periphery.openShovelScale();
          // Only the third argument is used. Each call writes it to the observable, which updates
          // the row on the screen.
          await periphery.startShovelWeighing((_status, _value8, value) => weight(value));
        },
      };
    },
    // From the start, the workflow goes to `begin`, and from there the general rule leads to the
    // page. Without the rule for `start`, nothing would call `begin()`, and neither the search nor
    // the weighing would run.
    defineWorkflow: () => ({
      steps: [
        { id: 'begin', type: 'functionStep', params: { func: 'begin()' } },
        { id: 'page', type: 'viewStep', params: { template: "'vehicle/page'" } },
      ],
      flow: [
        { steps: 'every', results: 'every', followStep: 'page' },
        { steps: 'start', results: 'every', followStep: 'begin' },
      ],
    }),
  }));
}

/**
 * Answers the question for driving times by calling the operation of the back-end directly in the
 * page, without a request. Only the card number is filled in, and the casts hide that the other
 * parts are absent. The result is undefined if the answer has no `Response`.
 */
async function askForTimes(cardNo: string): Promise<object | undefined> {
  const operation = drivingTimes['Ddd/json/GetEstimatedDrivingTime']!;
  const answer = await operation({ parameters: { Reqdata: { DriverCardNo: cardNo } } } as never, {} as never);
  return (answer as { Response?: object }).Response;
}

export async function start(): Promise<void> {
  const adapter = new BluetoothAdapter();
  const { platform } = createTestPlatform({
    Bluetooth: adapter.plugin,
    // The simulated scale speaks in bytes, while the plugin carries base64 text, so both
    // directions are converted. What the scale sends comes back as a `read` event.
    SerialPort: (emit) => {
      const scale = new Scale((bytes) => emit('read', { data: toBase64(bytes) }));
      return {
        open: () => undefined,
        close: () => undefined,
        // The delay lets `write` return before the scale handles the bytes, so a reply cannot
        // arrive in the middle of the call.
        write: ({ data }) => void setTimeout(() => scale.take(fromBase64(data)), 10),
      };
    },
  });
  await openRepository();
  await startPackage(registerVehicle, async () => {
    Container.get(Bluetooth).initialize(platform._bluetooth);
    Container.get(SerialPort).initialize(platform._serialPort);
    // Replaces one method on the shared instance, before `DriveTime` starts and can ask its first
    // question.
    Object.assign(Container.get(BackendQuestions), { getDriveTimeForQorE: askForTimes });
    Container.get(DriveTime).start();
    // Switched on last, when the services that use the adapter have been initialised.
    adapter.switch(true);
  });
}
