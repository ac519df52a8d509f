/*
 * Builds the settings for driver pauses, for waiting times and for the page about driving style. A
 * pause gets its length from the reason stored at the task, and its reminder picks workflows by
 * expressions over self.callParams. Pauses and waiting times use the same status codes for start
 * and end.
 */
import { buttonStep, stepTo } from '../builders/clicks';
import { backEntry, emptyEntry, footer, footerEntry, okEntry } from '../builders/footer';
import { itemEntry } from '../builders/itemMenus';
import { menu } from '../builders/menu';

/** Returns how many minutes the driver will wait, which depends on the reason that they have given. */
const minutesOfReason = `function(){
  var data = self.groupage.data();
  var task = (self.statusLevel === 'pro' ? data.pro() : data.tra())[0];
  var reason = task && task.currentStatus.reasonCode[0];
  var minutes = {'45': 45, '3': 3, ONE: 60, TWO: 120, THREE: 180};
  return reason && minutes[reason.code] || 0;
}()`;

/**
 * Takes the name of a time on $root, not its value. The callers check that the time is set first,
 * because format is called on it directly.
 */
const timeText = (time: string) => `$root.${time}().format('YYYY.MM.DD HH:mm')`;

const pauseEntry = (caption: string, result: string, enable: string, subCaption: string) =>
  itemEntry(`driverPause.${caption}`, result, { icon: "'mox_icons_coffeecup'", enable, subCaption });

/**
 * Stops at missing callParams, so that the conditions built on it take their other branch instead
 * of failing.
 */
const pauseObject = 'self.callParams && self.callParams.driverPauseObj';

/**
 * workflow and callParams are expressions, so the name of the workflow is decided only when the
 * call is due.
 */
const workflowCall = (workflow: string, callParams = '') => ({
  workflow,
  callParams,
  executeOnlyOnce: 'true',
  function: '',
  ignoreResult: false,
});

/**
 * Start is enabled only while no pause runs and stop only while one does, so just one of them can
 * be chosen. Stop shows the real end if there is one, or else the estimated end. The duration is
 * 120 for reason TWO, and 0 for a missing or unknown reason. In the reminder, the level 'pro'
 * passes an empty list as data, while other levels pass the taskIds.
 */
export const driverPause = () => ({
  pauseMenu: {
    footerEntries: footer(backEntry()),
    menu: menu("'driverPause.title'", [
      pauseEntry(
        'start',
        'setStart',
        '!$root.pauseStarted()',
        `$root.startTime() ? ${timeText('startTime')} : ''`,
      ),
      pauseEntry(
        'stop',
        'setStop',
        '$root.pauseStarted()',
        `$root.endTime() ? ${timeText('endTime')} : $root.estimatedEndTime() ? $root.i18nTranslate('driverPause.estimatedEndTime') + ': ' + ${timeText('estimatedEndTime')} : ''`,
      ),
    ]),
  },
  setDurationTime: minutesOfReason,
  startStatus: "'WTS'",
  endStatus: "'WTE'",
  startActivity: "'WTS'",
  endActivity: "'WTE'",
  setTextForDialog:
    "self.i18nTranslate('driverPause.dialogTextDefault') + ' (' + self.durationTime() + 'min)'",
  setTextForTitle: "self.i18nTranslate('driverPause.title')",
  reminderWorkflow: [
    workflowCall(
      `${pauseObject} && self.callParams.driverPauseObj.statusLevel === 'pro' ? 'processSetStatusAndState' : 'transactionSetStatus'`,
      "{data: self.callParams.driverPauseObj.statusLevel === 'pro' ? [] : self.callParams.driverPauseObj.taskIds, status: 'WTX'}",
    ),
    workflowCall(`${pauseObject} && self.callParams.driverPauseObj.alertBoxChecked ? 'driverPause' : ''`),
  ],
});

/**
 * The icon is given without its prefix: 'info' becomes 'mox_icons_info'. The click is inserted as
 * an expression.
 */
const styleEntry = (icon: string, click: string) =>
  footerEntry({ enable: 'true', icon: `'mox_icons_${icon}'`, click });

/** Settings for the page about the driving style of the last day or week. */
export const drivingStyle = () => ({
  footerEntriesList: footer(
    backEntry(),
    styleEntry('info', buttonStep('info')),
    styleEntry('calendar_day', "function() {$root.step('period', 1)}"),
    styleEntry('calendar_week', "function() {$root.step('period', 7)}"),
  ),
});

const waitingText =
  "self.timerFinished() ? 'waitingTime.dialogTextTimerFinished' : self.i18nTranslate('waitingTime.dialogTextDefault') + ' (' + self.durationComplete() + ')'";

/**
 * The first button works only once the timer has finished, so it can't restart a wait that is
 * still running. WTX, set here at the end of the timer, is also the status that the reminder of
 * driverPause passes on.
 */
export const waitingTime = () => ({
  footerEntries: footer(
    footerEntry({ enable: '$root.timerFinished()', icon: "'mox_icons_time'", ...stepTo('restart') }),
    emptyEntry(),
    emptyEntry(),
    okEntry(),
  ),
  setTimer: '0',
  setTextForTitle: waitingText,
  setTextForDialog: waitingText,
  startStatus: "'WTS'",
  timerEndStatus: "'WTX'",
  endStatus: "'WTE'",
});
