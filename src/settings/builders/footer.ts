import { buttonStep, dataStep, step } from './clicks';

/** A place in a footer bar. Every field is an expression. An empty text has no effect. */
export interface FooterEntry {
  enable: string;
  click: string;
  icon: string;
  attr: string;
  visible: string;
}

export function footerEntry(fields: Partial<FooterEntry>): FooterEntry {
  return { enable: '', click: '', icon: '', attr: '', visible: 'true', ...fields };
}

export const emptyEntry = () => footerEntry({});

export const backEntry = () => footerEntry({ enable: 'true', click: step('prev'), icon: "'mox_icons_back'" });

export const cancelEntry = () =>
  footerEntry({ enable: 'true', click: step('abort'), icon: "'mox_icons_cancel'" });

export const okEntry = (enable = '$root.viewAllowNext($element)') =>
  footerEntry({ enable, click: step('next'), icon: "'mox_icons_ok'" });

/** Returns a button that leaves a signature page. It is disabled until the screen is turned back to the driver. */
export const signedEntry = () =>
  footerEntry({
    enable: '$root.viewAllowNext($element) && !$root.device.deviceScreenTurned()',
    click: dataStep('next'),
    icon: "'mox_icons_ok'",
  });

export const cameraScanEntry = () =>
  footerEntry({
    enable: 'true',
    click: "function() {$root.startCameraScanner({resolveStep: 'scandone'});}",
    icon: "'mox_icons_barcodescan_w_camera'",
  });

/** Returns a footer bar of at least four places, from left to right. Missing ones stay empty. */
export function footer(...entries: FooterEntry[]): FooterEntry[] {
  while (entries.length < 4) entries.push(emptyEntry());
  return entries;
}

export const confirmFooter = () => footer(emptyEntry(), emptyEntry(), cancelEntry(), okEntry());

/** Like `confirmFooter`, but the step also gets the information of the clicked element. */
export const dataConfirmFooter = () =>
  footer(
    emptyEntry(),
    emptyEntry(),
    { ...cancelEntry(), click: dataStep('abort') },
    { ...okEntry(), click: dataStep('next') },
  );

/**
 * The older form of a place in a footer bar, for the keys `footerBtn1` to `footerBtn4`. A page shows those that its
 * template contains.
 */
export interface FooterButton {
  enable: string;
  icon: string;
  click: string;
}

export const disabledButton = (): FooterButton => ({ enable: 'false', icon: '', click: '' });

export const backButton = (): FooterButton => ({
  enable: 'true',
  icon: "'mox_icons_back'",
  click: buttonStep('prev'),
});

export const cancelButton = (): FooterButton => ({
  enable: 'true',
  icon: "'mox_icons_cancel'",
  click: buttonStep('abort'),
});

export const okButton = (enable = 'true'): FooterButton => ({
  enable,
  icon: "'mox_icons_ok'",
  click: buttonStep('next'),
});

/** The buttons of a page for notes. */
export const notesButtons = () => ({
  footerBtn1: backButton(),
  footerBtn3: cancelButton(),
  footerBtn4: okButton(),
});
