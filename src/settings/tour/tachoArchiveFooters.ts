/*
 * Builds the four footers of the tachograph archive from a few shared conditions, which are pieces
 * of expression text joined with && and !. An unprocessed instruction can be left only with a
 * signature, while other entries need just a driver.
 */
import { step } from '../builders/clicks';
import { backEntry, cancelEntry, emptyEntry, footer, footerEntry, okEntry } from '../builders/footer';

const ARCHIVE = '$root.tachoArchiveLog';
const someoneDrives = "$root.registration.driverId() !== ''";
const isInstruction = `${ARCHIVE}.isInstruction(${ARCHIVE}.activeData())`;
/**
 * Asks for the type first, because other entries may have no `processedTimestamp`. The text has no
 * brackets of its own, so negating it needs !(...), as the back entry does.
 */
const isUnprocessed = `${isInstruction} && !${ARCHIVE}.activeData().processedTimestamp.isValid()`;
/**
 * The brackets keep the || together when the text is joined to others with &&.
 */
const isFilledIn = `(${ARCHIVE}.commentText() !== '' || $root.image.count() > 0)`;

const photoEntry = () =>
  footerEntry({ enable: someoneDrives, click: step('imageCapture'), icon: "'mox_icons_add_photo'" });

export const tachoArchiveFooters = () => ({
  footerEntriesInstructionList: footer(
    backEntry(),
    footerEntry({ enable: someoneDrives, click: step('newDriverEvent'), icon: "'mox_icons_newentry'" }),
    emptyEntry(),
    okEntry(),
  ),
  footerEntriesInstructionView: footer(
    { ...backEntry(), enable: `!(${isUnprocessed})` },
    footerEntry({ enable: isUnprocessed, click: step('resetSignature'), icon: "'mox_icons_signature'" }),
    cancelEntry(),
    okEntry(`${someoneDrives} && (!${isInstruction} || $root.groupage.signatureLength() > 0)`),
  ),
  footerEntriesDriverEventEdit: footer(
    backEntry(),
    photoEntry(),
    cancelEntry(),
    okEntry(`!!${ARCHIVE}.selectedDddDriverEvent() && ${someoneDrives} && ${isFilledIn}`),
  ),
  footerEntriesCommentEdit: footer(
    backEntry(),
    photoEntry(),
    cancelEntry(),
    okEntry(`${someoneDrives} && ${isFilledIn}`),
  ),
});
