import { entry } from './menu';

/** Returns an entry that sets the language of the driver, or of the customer who signs. Its name is not translated. */
export function languageEntry(whose: 'User' | 'Customer', name: string, code: string) {
  const current = whose === 'User' ? '$root.userLanguage()' : '$root.customerLanguage()';
  return entry({
    caption: `'${name}'`,
    icon: `${current}==='${code}' ? 'mox_icons_marked' : 'mox_icons_not_marked'`,
    click: `function() {$root.set${whose}Language( '${code}' ); return true;}`,
  });
}
