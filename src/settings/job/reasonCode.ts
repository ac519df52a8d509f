/*
 * Turns tables of captions and codes into menus whose entries step to 'next' with the type and
 * code of the reason. The entries keep the order of the table. The waiting codes ONE, TWO and
 * THREE must match the keys in the minutes table of pauses.ts.
 */
import { cancelEntry, emptyEntry, footer } from '../builders/footer';
import { entry } from '../builders/menu';

/** @param codes the codes of the reasons, by their captions */
const reasons = (recType: string, codes: Record<string, string>, caption = 'reasonCode.title') => ({
  entries: Object.entries(codes).map(([reason, code]) =>
    entry({
      caption: `'${reason}'`,
      click: `function() {$root.step('next', {recType: '${recType}', code: '${code}'})}`,
    }),
  ),
  caption: `'${caption}'`,
  allowAbort: 'true',
  footerEntries: footer(emptyEntry(), emptyEntry(), cancelEntry()),
});

/**
 * A function, so that units and jobs get separate lists and a change to one does not reach the
 * other.
 */
const damages = () =>
  reasons('DAM', {
    'reasonCode.damagePackingCracked': 'CRACK',
    'reasonCode.damagePackingWet': 'WET',
  });

/** The lists of reasons from which the driver can choose. */
export const reasonCode = () => ({
  damageUnit: damages(),
  damageJob: damages(),
  declineTransaction: reasons('DEC', {
    'reasonCode.declineWrongTour': 'TOUR',
    'reasonCode.declineLackOfTime': 'TIME',
    'reasonCode.declineShortageOfSpace': 'SPACE',
  }),
  waitingTime: reasons(
    'WT',
    { 'waitTime.oneHour': 'ONE', 'waitTime.twoHours': 'TWO', 'waitTime.threeHours': 'THREE' },
    'transactionMenu.problems.waitTime',
  ),
});
