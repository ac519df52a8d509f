import { entry, menu } from '../builders/menu';

const subject = (key: string, icon: string) =>
  entry({ caption: `'${key}'`, icon, click: `function(){$root.messenger.setSubject('${key}')}` });

export const messenger = {
  enabled: false,
  enableSubject: true,
  enableImageAttachment: true,
  enableMailingList: false,
  mailingList: "['SERVER_LIST']",
  threadMode: 'date',
  subjectMenu: menu('', [
    subject('menu.message.breakdown', "'mox_icons_exclamationmark'"),
    subject('menu.message.speak', "'mox_icons_phone'"),
  ]),
  senderType: 'comObj', // "comObj", "vehicle", "driver" or "device"
  requestPeriod: 0, // days, 0: all
  speechOutput: {
    buttonEnable: false,
    sender: false,
    subject: true,
    text: true,
    autoRead: false,
  },
  updateLock: true,
  speechControl: false,
  printPdf: 'off',
};
