/*
 * Builds a menu with two entries that open pages named in the deployment settings: the privacy
 * statement and the terms.
 */
import { openAddress, quoted } from './builders/clicks';
import { entry } from './builders/menu';
import { deployment } from './deployment';

const { german, english } = deployment.terms;

/**
 * The language of the terms is chosen at the click, not when the menu is built: 'de' opens the
 * German address, and any other language, such as 'fr', the English one.
 */
export const privacyPolicyMenu = () => ({
  menuStyle: '',
  entries: [
    entry({
      caption: "'privacyPolicy.title'",
      icon: "'mox_icons_info_circle'",
      ...openAddress(deployment.privacyStatement),
    }),
    entry({
      caption: "'privacyPolicy.terms'",
      icon: "'mox_icons_info_circle'",
      click: `function(){ $root.software.launchApplicationByUri($root.userLanguage() === 'de' ? ${quoted(german)} : ${quoted(english)})}`,
    }),
  ],
});
