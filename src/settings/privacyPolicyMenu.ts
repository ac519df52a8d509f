import { deployment } from './deployment';
import { openAddress, quoted } from './forms/clicks';
import { entry } from './forms/menu';

const { german, english } = deployment.terms;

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
