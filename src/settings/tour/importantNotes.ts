/*
 * Supplies the footers and the empty menu and rule list for important notes.
 */
import { buttonStep } from '../builders/clicks';
import { emptyEntry, footer, footerEntry } from '../builders/footer';

/**
 * The back button is shown unless the caller sets `doNotshowBackButton`. The forward button needs
 * at least one loaded job: with 0 jobs it is disabled, with 1 it works.
 */
export const importantNotesFooter = () =>
  footer(
    footerEntry({
      enable: 'true',
      click: buttonStep('prev'),
      icon: "'mox_icons_back'",
      visible: '!$root.callParams.doNotshowBackButton',
    }),
    emptyEntry(),
    emptyEntry(),
    footerEntry({
      enable: '$root.groupage.data().job().length > 0',
      click: buttonStep('next'),
      icon: "'mox_icons_forward'",
    }),
  );

export const importantNotes = () => ({
  menu: { menuStyle: '', entries: [] },
  footerEntriesImportantNotes: importantNotesFooter(),
});

export const confirmImportantNotes = () => ({ rules: [], footerEntries: footer() });
