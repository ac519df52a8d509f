import { backEntry, cameraScanEntry, cancelEntry, emptyEntry, footer, okEntry } from '../builders/footer';
import { itemEntry } from '../builders/itemMenus';
import { menu } from '../builders/menu';
import { orderStateIcons } from '../builders/orderStates';

/** The data in the QR code of a tour, which the next driver's device scans. */
const tourCode = `function(){
  var tour = self.groupage.activeData();
  var jobs = self.localDataSetForProcess().job();
  return {
    refIdLabel: tour.target.refIdLabel,
    label: self.getLabel(tour.target),
    transactionCount: self.localDataSetForProcess().transaction().length,
    jobCount: jobs.length,
    completeWeight: self.add(jobs, function(job){ return job.target.weight; }),
    storingPositions: self.add(jobs, function(job){ return job.target.storingPosition; }),
    hasAuthorityTransportNoSent: self.hasAuthorityTransportNoSent(tour),
    hasAdr: self.hasAdr,
    hasTemperature: self.hasTemperature
  };
}()`;

const line = (i18n = '', options = '') => ({ i18n, 'i18n-options': options });

const takeOverFooter = (second = emptyEntry()) => ({
  footerEntries: footer(backEntry(), second, cancelEntry(), okEntry()),
});

const tourEntry = (caption: string, result: string, icon: string) =>
  itemEntry(`crossoverTraffic.${caption}`, result, { icon: `'${icon}'`, enable: '' });

/** Settings of the pages on which a driver hands a tour over to another one. */
export const crossoverTraffic = () => ({
  useManualInput: false,
  useQRBarcode: true,
  mappingQRBarcode: tourCode,
  useNfc: false,
  showLoadingUnits: false,
  processStatusForTransfer: '',
  iconListOrderStatesProcess: orderStateIcons(
    [0, "'mox_icons_questionmark'", ''],
    [1005, "'mox_icons_plus'", ''],
    [1020, "'mox_icons_plus'", ''],
    [1030, "'mox_icons_plus'", ''],
    [1090, "'mox_icons_plus'", ''],
    [1100, "'mox_icons_ok'", ''],
  ),
  loadingUnitsStyle: '',
  requestProcessLabel: "'$LABEL$'",
  rerouteProcessType: [],
  crossoverTrafficMenu: menu("'crossoverTraffic.title'", [
    tourEntry('menuTransferTour', 'transferTour', 'mox_icons_tour_unloading'),
    tourEntry('menuAssumeTour', 'assumeTour', 'mox_icons_tour_loading'),
  ]),
  footerProcessList: takeOverFooter(),
  footerAssume: takeOverFooter(cameraScanEntry()),
  footerTransfer: takeOverFooter(),
  list: {
    processLine1: line("'transactionList.refIdLabel'", '{no: $root.getLabel($data.target)}'),
    processLine2: line("'(' + $root.countItemsByOrderState($data, 'tra', 1090).length + ' /'"),
    processLine3: line("$data.transaction().length + ')'"),
    processLine4: line("'\\n'"),
    processLine5: line(),
  },
});
