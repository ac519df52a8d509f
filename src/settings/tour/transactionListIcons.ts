import { orderStateIcons } from '../builders/orderStates';

/** Returns the end of a stop's appointment: the time if it is today, else the date. */
const appointmentText = `function(self){
  var appointment = self.getAppointmentObject($parent);
  var time = appointment && (appointment.timeTwo || appointment.timeOne);
  return time ? time.format(time.isSame(new Date(), 'day') ? 'LT' : 'L') : '';
}($root)`;

/** Returns an icon that is grey if the stop has nothing of this kind. */
const mark = (icon: string, isMissing: string, space = '', text = '') => ({
  icon: `{'mox_icons_${icon}': true, 'mox-icon-xl'${space}: true, 'mox-lightgrey' : ${isMissing}}`,
  text,
  i18n: '',
});

export const stopIcons = () => ({
  entries: [
    mark(
      'loading_aids',
      "$root.getLoadingAids($parent, 'job',true) === false && $root.getLoadingAids($parent, 'tra',true) === false",
      ' ',
    ),
    mark('dangerous_goods', "$root.getDangerousGoods($parent, 'job',true) === false"),
    mark('cash_to_collect', "$root.getCash($parent, 'job',true) === false"),
    mark('call_ahead', "$root.getAdvice($parent, 'job',true) === false"),
    mark('appointment', '$root.getAppointment($parent) === false', '', appointmentText),
  ],
});

const atCheckpoints = (icon: string, checkpoint: string[]) => ({ icon, color: '', checkpoint });

export const checkpointIcons = () => ({
  entries: [
    atCheckpoints("'mox_icons_tour_loading'", [
      'CARGO_CARRIER_LOAD',
      'GROUPAGE_SERVICE_LOAD',
      'GROUPAGE_SERVICE_PICKUP',
      'GROUPAGE_SERVICE_PICKUP_EMPTIES',
      'CARGO_CARRIER_LOAD_HUB',
      'CARGO_PRECARRIER_LOAD',
      'CARGO_REGISTRATION',
      'CARGO_PACKING',
      'CARGO_PACKING_HUB',
      'GROUPAGE_SERVICE_HD_LOAD',
      'GROUPAGE_SERVICE_HD_PICKUP',
      'GROUPAGE_SERVICE_HD_PICKUP_RETURNS',
    ]),
    atCheckpoints("'mox_icons_tour_unloading'", [
      'CARGO_CARRIER_UNLOAD',
      'GROUPAGE_SERVICE_DELIVERY',
      'GROUPAGE_SERVICE_DELIVERY_EMPTIES',
      'GROUPAGE_SERVICE_UNLOAD',
      'CARGO_CARRIER_UNLOAD_HUB',
      'CARGO_UNPACKING_HUB',
      'CARGO_PRECARRIER_UNLOAD',
      'GROUPAGE_SERVICE_HD_DELIVERY',
      'GROUPAGE_SERVICE_HD_UNLOAD',
      'GROUPAGE_SERVICE_HD_UNLOAD_RETURNS',
      'CROSS_DOCKING_HUB',
      'CROSS_DOCKING_RETURN',
      'CROSS_DOCKING_RETOURE',
      'CROSS_DOCKING_REJECTED',
      'INVENTORY_HUB',
      'NEUTRAL',
      'SERVICE',
      'DOCUMENTATION',
      'HUB_POOL',
      'DELIVERY_NOTE',
    ]),
  ],
});

/** The icons of tours in a list. */
export const tourStateIcons = () =>
  orderStateIcons(
    [0, "'mox_icons_questionmark'", ''],
    [1005, "'mox_icons_plus'", ''],
    [1020, "'mox_icons_plus'", ''],
    [1030, "'mox_icons_plus'", ''],
    [1090, "'mox_icons_plus'", ''],
    [1100, "'mox_icons_ok'", ''],
  );

/** The icons of stops in a list. */
export const stopStateIcons = () =>
  orderStateIcons(
    ['0', "'mox_icons_plus'", ''],
    ['1005', "'mox_icons_plus'", ''],
    ['1008', "'mox_icons_plus'", ''],
    ['1010', "'mox_icons_plus'", ''],
    ['1095', "'mox_icons_minus'", ''],
    ['1040', "'mox_icons_approach'", ''],
    ['1050', "'mox_icons_arrival'", ''],
    ['1060', "'mox_icons_workstart'", ''],
    ['1070', "'mox_icons_workstart'", ''],
    ['1080', "'mox_icons_workend'", ''],
    ['1090', "'mox_icons_workstart'", "'mox-green'"],
    ['1100', "'mox_icons_ok'", "'mox-green'"],
    ['1110', "'mox_icons_ok_problems'", "'mox-green'"],
    ['1200', "'mox_icons_ok_negativ'", "'mox-red'"],
  );
