/** Whether a page opens if there are notifications of other apps: chat messages, SMS or calls. */
export const systemNotifications = () => ({
  chat: { showPopUp: false },
  sms: { showPopUp: false },
  voiceCall: { showPopUp: false },
});

/** The servers that an administrator can choose from. */
export const switchServer = () => ({ servers: [] as unknown[] });
