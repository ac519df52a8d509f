import { json, routeTo, step } from './clicks';
import { entry, type Menu, type MenuEntry, menu } from './menu';

/** Call parameters of a departure check; `list` names the check list of each kind of vehicle. */
const departureCheck = (trailer: 'yes' | 'no', list: { truck: string; trailer?: string }) => ({
  startView: 'vehicleData',
  type: 'vehicleCheck',
  trailer,
  list,
});

const truckAndTrailer = departureCheck('yes', { truck: 'truck', trailer: 'trailer' });

/** Call parameters, as a text, of a check that asks for the list of the truck only. */
export const truckCheck = (trailer: 'yes' | 'no') => json(departureCheck(trailer, { truck: 'truck' }));

/** Which results the signer of a check can choose, and who signs. */
export const signatureChoices = () => ({
  showStatusOk: true,
  showStatusHOK: false,
  showStatusHOKHint: false,
  showStatusNOK: true,
  showStatusNOKHint: false,
  showSignatureField: true,
  coSigner: false,
});

/** Starts a departure check. Where a check must not be cancelled, it needs a registered vehicle. */
export function vehicleCheckEntry(fields: Partial<MenuEntry> = {}): MenuEntry {
  return entry({
    caption: "'menu.vehicleCheck'",
    icon: "'mox_icons_vehicle_check'",
    enable:
      "($root.getSettings('vehicleCheck.allowCancel') !== false) || $root.registration.vehicleNo() !== ''",
    ...routeTo('vehicleCheck', truckAndTrailer),
    ...fields,
  });
}

/** The menu of a check that is running already: its first entry goes on with the given step result. */
export function vehicleCheckMenu(result: string): Menu {
  const notYet = (caption: string) =>
    entry({ caption, icon: "'mox_icons_infomenu'", enable: 'false', ...routeTo('') });
  return menu("'vehicleCheck.title'", [
    vehicleCheckEntry({ click: step(result) }),
    notYet("'vehicleCheck.pickedUp'"),
    notYet("'vehicleCheck.detached'"),
  ]);
}
