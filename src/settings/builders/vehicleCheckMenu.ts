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

/** Returns the call parameters, as a text, of a check that only uses the check list of the lorry. */
export const truckCheck = (trailer: 'yes' | 'no') => json(departureCheck(trailer, { truck: 'truck' }));

/** The results that the signer of a check can choose, and who signs. */
export const signatureChoices = () => ({
  showStatusOk: true,
  showStatusHOK: false,
  showStatusHOKHint: false,
  showStatusNOK: true,
  showStatusNOKHint: false,
  showSignatureField: true,
  coSigner: false,
});

/**
 * Returns the menu entry that starts a departure check. If checks cannot be cancelled, it is only enabled while a
 * vehicle is registered.
 */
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

/** Returns the menu with which a check begins. Its first entry continues the check with the given step result. */
export function vehicleCheckMenu(result: string): Menu {
  const notYet = (caption: string) =>
    entry({ caption, icon: "'mox_icons_infomenu'", enable: 'false', ...routeTo('') });
  return menu("'vehicleCheck.title'", [
    vehicleCheckEntry({ click: step(result) }),
    notYet("'vehicleCheck.pickedUp'"),
    notYet("'vehicleCheck.detached'"),
  ]);
}
