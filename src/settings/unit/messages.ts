import { stepTo } from '../builders/clicks';
import { backEntry, cancelEntry, emptyEntry, footer, footerEntry, okEntry } from '../builders/footer';

const resultEntry = (result: string, icon: string, enable = 'true') =>
  footerEntry({ enable, icon, ...stepTo(result) });

const isReceived = '!$root.messenger.isSelfCreated($root.messenger.activeData())';
const canSpeak = '$root.messenger.speechOutputEnabled()';

export const directMessage = () => ({
  footerEntries: footer(
    emptyEntry(),
    resultEntry('imageCapture', "'mox_icons_add_photo'"),
    cancelEntry(),
    okEntry(),
  ),
});

export const messengerList = () => ({
  footerEntriesList: footer(
    backEntry(),
    resultEntry('newMessage', "'mox_icons_newentry'", '$root.messenger.allowCreateNewMessage() === true'),
  ),
  footerEntriesView: footer(
    resultEntry('delete', "'mox_icons_delete_message'"),
    resultEntry('reply', `{'mox_icons_reply_message': ${isReceived}}`, isReceived),
    resultEntry('repeat', `{'mox_icons_speaker': ${canSpeak}}`, canSpeak),
    okEntry(),
  ),
});
