/** Whether a page opens for notifications of other apps. */
export const systemNotifications = () => ({
  chat: { showPopUp: false },
  sms: { showPopUp: false },
  voiceCall: { showPopUp: false },
});

/** The servers that an administrator can choose from. */
export const switchServer = () => ({ servers: [] as unknown[] });
