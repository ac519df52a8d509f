import { entry } from './menu';

/** Chooses a language for the driver or for the customer who signs. Its name is shown as it stands. */
export function languageEntry(whose: 'User' | 'Customer', name: string, code: string) {
  const current = whose === 'User' ? '$root.userLanguage()' : '$root.customerLanguage()';
  return entry({
    caption: `'${name}'`,
    icon: `${current}==='${code}' ? 'mox_icons_marked' : 'mox_icons_not_marked'`,
    click: `function() {$root.set${whose}Language( '${code}' ); return true;}`,
  });
}
