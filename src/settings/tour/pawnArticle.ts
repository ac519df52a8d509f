/*
 * Supplies the settings for recording returned empties at pickup and unloading stops. The driver
 * works in two views: the list, where articles are added and which can be confirmed only with at
 * least one article, and the editor, where deleting is possible only while the active article is
 * the one whose ID is shown.
 */
import { perCheckpoint } from '../builders/checkpoints';
import { step } from '../builders/clicks';
import { cancelEntry, emptyEntry, footer, footerEntry, okEntry } from '../builders/footer';
import { on } from '../builders/values';

/**
 * Shared by positions and jobs, so both get labels of the same pattern.
 */
const NEW_LABEL = "'$DEVICEID$$TIME$$DATE$'";

/**
 * The position in this list becomes the status: 'OK' is '0' and 'Talon ohne Sack' is '2'. Add new
 * texts at the end, because an insertion renumbers those after it, and keep 'OK' first, since
 * `defaultStatusIdx` is 0.
 */
const statuses = [
  'OK',
  'Sack beschädigt',
  'Talon ohne Sack',
  'Sack mit Fehlbefüllung Kompaktierte Gebinde',
  'Sack mit Fehlbefüllung Störstoffe',
  'Container mit losen Gebinden (nur scannbar für Containerplombe)',
];

/** Settings for sacks and containers of empties, which are paid for. */
export const pawnArticle = () => ({
  positionIdLabel: NEW_LABEL,
  jobIdLabel: NEW_LABEL,
  jobArticleStatus: '501',
  ...on('showArrivalDialog', 'askNextNewArticle', 'askNewAfterEdit'),
  signatureSumTemplate: 'masterData/templates/signature/signatureSum',
  footerEntriesPawnArticleList: footer(
    emptyEntry(),
    footerEntry({ enable: 'true', click: step('newArticle'), icon: "'mox_icons_newentry'" }),
    cancelEntry(),
    okEntry('$root.articleList().length > 0'),
  ),
  footerEntriesPawnArticleEdit: footer(
    emptyEntry(),
    footerEntry({
      enable: '$root.activeData() && $root.activeData().id === $root.articleId()',
      click: step('delete'),
      icon: "'mox_icons_minus_circle'",
    }),
    cancelEntry(),
    okEntry(),
  ),
  ...perCheckpoint(['GROUPAGE_SERVICE_PICKUP', 'GROUPAGE_SERVICE_UNLOAD'], () => ({
    articleStatus: statuses.map((text, index) => ({ status: String(index), text })),
    defaultStatusIdx: 0,
    articleRemarks: [{ text: 'OK' }, { text: 'Beschädigt' }, { text: 'Verschmutzt' }],
  })),
});
