import { perCheckpoint } from '../builders/checkpoints';
import { backEntry, cancelEntry, emptyEntry, footer, okEntry } from '../builders/footer';
import { menu } from '../builders/menu';
import { noList, noText, off } from '../builders/values';

const CHECKPOINTS = [
  'INVENTORY_HUB',
  'CROSS_DOCKING_HUB',
  'CARGO_CARRIER_LOAD',
  'CARGO_CARRIER_UNLOAD',
  'NEUTRAL',
  'GROUPAGE_SERVICE_DELIVERY',
  'GROUPAGE_SERVICE_PICKUP',
] as const;

const TEMPLATES = 'masterData/templates/loadingUnitManager';

const editFooter = () => footer(backEntry(), emptyEntry(), emptyEntry(), okEntry());

/** A field for the id of a loading unit, which can also be chosen from a list. */
const input = () => ({ inputType: 'text', menuStyle: '', usePreFilter: '', sortList: 'ascending' });

const views = () => ({
  loadingUnitManagerList: {
    showSummary: true,
    listCaption: 'loadingUnit.titleManager',
    listHeaderTemplate: `${TEMPLATES}/listHeader/loadingUnitManagerListHeader`,
    listEntriesTemplate: `${TEMPLATES}/listEntries/loadingUnitManagerListEntries`,
    historyListHeaderTemplate: `${TEMPLATES}/listHeader/loadingUnitManagerHistoryListHeaderContainer`,
    historyListEntriesTemplate: `${TEMPLATES}/listEntries/loadingUnitManagerContainerHistoryListEntries`,
    ...noText('sortFunction', 'menuStyle'),
    filterEntries: [],
    initialFilter: '',
    footerEntries: editFooter(),
  },
  loadingUnitManagerNew: { footerEntries: editFooter() },
  loadingUnitManagerEdit: {
    showSummary: true,
    chooseFromList: false,
    showImages: true,
    filterForList: '',
    ...input(),
    footerEntries: editFooter(),
  },
  loadingUnitManagerEditMenu: {
    showSummary: true,
    showImages: true,
    ...menu("'loadingUnit.editLoadingUnitMenu.title'", [], editFooter()),
  },
  loadingUnitRemark: { showSummary: true, menuStyle: '', remarkEntries: [], showManualInput: true },
  loadingUnitDataInput: {
    ...input(),
    filterEntries: [],
    showSummary: true,
    footerEntries: footer(emptyEntry(), emptyEntry(), cancelEntry(), okEntry()),
  },
});

/** Settings for loading units: which data the driver enters, and which are requested. */
export const loadingUnitManager = () => ({
  menus: {},
  ...perCheckpoint(CHECKPOINTS, () => ({
    useTimerUpdate: false,
    timerFormat: '%dh %02.2dm',
    depotAddressId: '0',
    getLoadingUnitDataForJobTaskId: false,
    registeringNew: true,
    addressInput: false,
    editLoadingUnitView: '',
    ...off('reeditLoadingUnitId', 'generateDataDirect'),
    deleteDataBeforeRequest: '',
    deleteDataAfterProcess:
      '{checkpoint: self.checkpoint, parentAddressId: self.loadingUnit.parentAddressId}',
    showStatus: true,
    ...off('showPosition', 'showAction'),
    showRemark: true,
    ...off('showParkingPosition', 'showAddInfo', 'showAllLoadingUnits', 'useMiscItems'),
    ...noList('filterTruckTypes'),
    mappingQRCode: '{equipmentId: QR && QR.Nr ? QR.Nr : null}',
    loadingUnitSetStatus: { followStatus: '' },
    dataRequest: {
      requestBaseData: false,
      useDataUpdateIntervall: 0,
      filterDataRequest: { branch: true },
    },
    requestLoadingUnitStatusHistory: {
      ...noList('loadingUnitTypes'),
      period: 2, // days
      ...noList('statusValues'),
    },
    actions: [
      { id: 'AB', name: 'Aufnehmen' },
      { id: 'ZU', name: 'Abstellen' },
    ],
    iconMap: [
      { type: 'SWAP_BODY', icon: "'mox_icons_swap_body'" },
      { type: 'SEMI_TRAILER', icon: "'mox_icons_semitrailer'" },
      { type: 'CONTAINER', icon: "'mox_icons_container'" },
      { type: 'UNSPECIFIED', icon: "'mox_icons_trailer'" },
    ],
    ...views(),
  })),
});
