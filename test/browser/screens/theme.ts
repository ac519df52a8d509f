/*
 * Describes the theme page with a preset font size and theme; choosing a theme does nothing.
 */
import { observable } from 'knockout';
import type { Screen } from '../../../src/packages/vehicleCheck/testing/screen';

export default {
  template: 'modules/theme',
  members: { fontSize: observable(95), theme: observable('mox-theme-a'), setTheme: () => undefined },
} satisfies Screen;
