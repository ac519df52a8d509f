/*
 * Builds the settings for choosing an activity and entering a remark, with one menu entry for each
 * code.
 */
import { entry, menu } from './builders/menu';

/**
 * The value lands unescaped between single quotes, so pass plain codes: `TOP` gives
 * `$root.activity.setActivity('TOP', true)`.
 */
const choose = (value: string) =>
  entry({
    caption: `'activity.${value}'`,
    click: `function(){ $root.activity.setActivity('${value}', true)}`,
  });

export const activity = () => ({
  activityReferenceList: '',
  adjustActivity: '',
  activityMenu: menu("'activity.titleChoose'", [choose('TOP'), choose('TCL')]),
  leaveMenuAfterSetActivity: true,
  showChooseButton: true,
  remarkFields: [
    {
      caption: "'activity.remark'",
      visible: 'true',
      textarea: true,
      generateCaption: false,
      inputType: 'text',
      dataDefinition: '',
    },
  ],
});
