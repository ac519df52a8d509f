/*
 * Builds the main menu of a tour, whose entries lead to other workflows and are enabled by the
 * state of the tour. States from 100 up to 199 count as being on tour.
 */
import { type Click, routeTo } from '../builders/clicks';
import { backEntry, footer } from '../builders/footer';
import { entry, menu } from '../builders/menu';

/**
 * Exactly the opposite of the condition for the stop list, so the two must change together. At 99
 * a tour can be started, at 100 the list opens, and at 200 starting is possible again, while the
 * entry for the tour end stays enabled from 100 upwards.
 */
const notOnTour = '($root.groupage.tourState() < 100) || ($root.groupage.tourState() >= 200)';

/**
 * The inner quotes turn caption and icon into text literals inside an expression.
 */
const tourEntry = (caption: string, icon: string, click: Click, enable: string) =>
  entry({ caption: `'menu.${caption}'`, icon: `'mox_icons_${icon}'`, enable, ...click });

export const tourMenu = () => ({
  accountPackingRequestCheckpoint: '',
  tourMenu: {
    ...menu(
      "'tourMenu.title'",
      [
        tourEntry('loadingProcess', 'tour_loading', routeTo('loadingDepotMenu'), notOnTour),
        tourEntry('tourstart', 'tourstart', routeTo('tourPreload', { tourStart: true }), notOnTour),
        tourEntry(
          'stoplist',
          'orders_bothways',
          routeTo('transactionList', { listView: 'transactionListProcess' }),
          '($root.groupage.tourState() >= 100) && ($root.groupage.tourState() < 200)',
        ),
        tourEntry('tourend', 'tourend', routeTo('tourEnd'), '$root.groupage.tourState() >= 100'),
      ],
      footer(backEntry()),
    ),
    checkpoints:
      'NEUTRAL, GROUPAGE_SERVICE_LOAD , GROUPAGE_SERVICE_UNLOAD , GROUPAGE_SERVICE_DELIVERY, GROUPAGE_SERVICE_PICKUP, CARGO_PRECARRIER_LOAD, CARGO_PRECARRIER_UNLOAD, CARGO_CARRIER_LOAD, CARGO_CARRIER_UNLOAD, SERVICE, GROUPAGE_SERVICE_PICKUP_EMPTIES, GROUPAGE_SERVICE_DELIVERY_EMPTIES, GROUPAGE_SERVICE_HD_DELIVERY, GROUPAGE_SERVICE_HD_PICKUP, GROUPAGE_SERVICE_HD_PICKUP_RETURNS',
  },
});
