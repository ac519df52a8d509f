/*
 * Builds the settings of two consignment lists from the same parts: status icons, footer buttons
 * and rows. The lists differ in the photo icon, and the selection list also switches two options
 * off.
 */
import { jobRows } from '../builders/editList';
import { backButton, disabledButton, okButton } from '../builders/footer';
import { orderStateIcons } from '../builders/orderStates';
import { off } from '../builders/values';

/**
 * These states share one icon, one style and the number 9. States with a look of their own are
 * listed separately in `selection`.
 */
const OPEN_STATES = [0, 1005, 1008, 1010, 1050, 1040, 1060];

const inFull = { attr: '', visible: 'true' };
const asEntry = { caption: '', subCaption: '', entryStyle: "'oneColumn'", style: '' };

const selection = (showPhotoIcon: boolean) => ({
  showStatusIcons: true,
  jobIconListOrderStates: orderStateIcons(
    ...OPEN_STATES.map((state): [number, string, string, number] => [
      state,
      "'mox_icons_questionmark'",
      "'mox-white'",
      9,
    ]),
    [1090, "'mox_icons_ok'", "'mox-green'", 2],
    [1091, "'mox_icons_ok_negativ'", "'mox-red'", 3],
    [1100, "'mox_icons_ok'", "'mox-green'", 4],
  ),
  showPhotoIcon,
});

/**
 * A function, so each list gets its own objects. The spreads come after the button, so their
 * values win over its defaults.
 */
const slotsAndRows = () => ({
  footerBtn1: { ...backButton(), ...inFull },
  footerBtn2: { ...disabledButton(), ...inFull, ...asEntry },
  footerBtn3: { ...disabledButton(), ...inFull },
  footerBtn4: { ...okButton(), ...inFull, ...asEntry },
  list: jobRows(),
});

/** Settings for a list from which the driver chooses consignments. */
export const jobSelection = () => ({
  ...selection(false),
  jobEditList: off('showImportantNotes', 'showSum'),
  ...slotsAndRows(),
});

/** Settings for a list of consignments that the driver edits again. */
export const jobReedit = () => ({ ...selection(true), ...slotsAndRows() });
