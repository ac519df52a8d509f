/*
 * Builds the settings for the page with the details of a stop. The checkpoints share one set of
 * templates, entries and columns, and some replace the templates by shorter ones. Filters,
 * contents and styles are expressions in text form, so quotes inside them belong to the
 * expression.
 */
import { allBut, perCheckpoint } from '../builders/checkpoints';

const TEMPLATES = 'masterData/templates/transactionInfo/';

/**
 * A caption of 'remark' becomes the expression 'transactionInfo.remark' with its quotes. Icon and
 * style are optional and empty by default.
 */
const info = (caption: string, content: string, icon = '', style = '') => ({
  icon,
  caption: `'transactionInfo.${caption}'`,
  filter: '',
  content,
  table: 'first',
  visible: '',
  style,
});

/** Returns an expression: the first text of this type in any consignment. */
function firstText(recType: string): string {
  // Searches the jobs of the whole set, not just those of the stop. The type is placed between
  // single quotes and so must not contain one.
  const texts = `$root.getAdditionalTextInfoTextArray($root.groupage.data().job(), '${recType}')`;
  // The check of the length gives an empty text instead of undefined if there is no such text.
  return `${texts}.length > 0 ? ${texts}[0] : ''`;
}

/**
 * Decides text, icon and colour of the entry for dangerous goods. The brackets around the choice
 * of 'yes' or 'no' there are needed: + binds before ?, and the joined text would always count as
 * true.
 */
const isDangerous = "$parent.hasFlag('DANGEROUS_GOOD')";

const jobInfo = () => ({
  addressee: { visible: true, filter: '', content: '' },
  dispatcher: { visible: true, filter: '', content: '' },
  loadingPosition: { visible: true },
  entries: [
    info('remark', firstText('FREETEXT')),
    info('exchange', "$root.getExchangeJob($parent) ? 'global.yes' : ''", "'mox_icons_loading_aids'"),
    info('refIdLabel', '$root.getLabel($parent)', "'mox_icons_loading_reference'"),
    info(
      'transportType',
      "$root.getTransportType($parent) ? 'transportType.' + $root.getTransportType($parent) : ''",
    ),
    info(
      'adrTransport',
      `'global.' + (${isDangerous} ? 'yes' : 'no')`,
      `${isDangerous} ? 'mox_icons_dangerous_goods' : ''`,
      `${isDangerous} ? {'color' : 'red'} : {}`,
    ),
    info('specialConditions', firstText('ADDITIONAL_SERVICE_CODE')),
  ],
});

/**
 * A width of 15 gives {'width' : '15%'}. The six columns below add up to 75%.
 */
const column = (filter: string, content: string, width: number) => ({
  visible: true,
  filter,
  content,
  style: `{'width' : '${width}%'}`,
});

/** Some of these texts end with a blank. Keep it, because configurations contain the same texts. */
const positionInfo = () => ({
  position: column('id !== null', 'id', 15),
  signum: column('signum !== null', 'signum', 10),
  content: column('content !== null', 'content', 15),
  packaging: column('numberOfPackaging !== null', "numberOfPackaging + ' ' + packagingType ", 15),
  weight: column('weight !== null', 'weight ', 10),
  loadingMeter: column('loadingMeter !== 0', 'loadingMeter', 10),
});

/**
 * Exceptions are given only for the keys that differ, so an exception without `jobInfo` or
 * `positionInfo` does not need to repeat them.
 */
export function transactionInfo() {
  const addressAndAdditionalTextsTemplate = `${TEMPLATES}addressAndAdditionalLTL`;
  // Shared by six checkpoints. The delivery spreads it first and then sets 'mediumDetail', so it
  // keeps the address template but shows more about the job.
  const low = { jobInfoTemplate: 'lowDetail', addressAndAdditionalTextsTemplate };
  return {
    showImportantNotes: 'no',
    showStatusHistory: false,
    showFixedDate: true,
    showIluCodes: false,
    ...perCheckpoint(
      allBut('NEUTRAL', 'DOCUMENTATION'),
      () => ({
        jobInfoTemplate: 'highDetail',
        addressAndAdditionalTextsTemplate: `${TEMPLATES}addressAndAdditionalFTL`,
        jobInfo: jobInfo(),
        positionInfo: positionInfo(),
        showSumOfPacking: false,
        statusHistoryTemplate: `${TEMPLATES}statusHistory`,
        importantNotesTemplate: `${TEMPLATES}importantNotes`,
        sumInfoTemplate: `${TEMPLATES}sumInfo`,
        viewSettingsAdditionalText: [],
      }),
      {
        GROUPAGE_SERVICE_DELIVERY: { ...low, jobInfoTemplate: 'mediumDetail' },
        GROUPAGE_SERVICE_PICKUP: low,
        CARGO_PRECARRIER_LOAD: low,
        CARGO_PRECARRIER_UNLOAD: low,
        GROUPAGE_SERVICE_PICKUP_EMPTIES: low,
        GROUPAGE_SERVICE_DELIVERY_EMPTIES: low,
      },
    ),
  };
}
