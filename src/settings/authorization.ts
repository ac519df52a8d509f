/*
 * Builds the settings of two screens that ask for a confirmation, each with its own footer.
 */
import { confirmFooter, emptyEntry, footer } from './builders/footer';
import { noText } from './builders/values';

/**
 * Three empty entries keep the button in fourth place. Its icon is an empty text while
 * `$root.passwordCompare` is falsy.
 */
export const lockDisplay = () => ({
  password: '',
  footerEntries: footer(emptyEntry(), emptyEntry(), emptyEntry(), {
    enable: '$root.passwordCompare',
    click: '$root.next',
    icon: "$root.passwordCompare ? 'mox_icons_ok' : ''",
    attr: '',
    visible: '',
  }),
});

/** Settings for the authorization that some statuses require. */
export const statusAuthorization = () => ({
  authorizationType: "'EMPLOYEE'",
  editAuthorizationValue: 'edit',
  ...noText('authorizationPresetValue', 'password'),
  checkByRequest: 'false',
  footerEntries: confirmFooter(),
});
