import type { PluginFactory } from '../bridge';

interface Request {
  type: string;
  title: string;
  message: string;
}

/**
 * Notifications of the browser, which asks the driver for permission before the first one. Undefined in browsers
 * without notifications.
 */
export const notification: PluginFactory | undefined =
  typeof Notification === 'undefined'
    ? undefined
    : () => {
        const shown = new Map<string, Notification>();
        const cancelNotification = ({ type }: { type: string }) => {
          shown.get(type)?.close();
          shown.delete(type);
        };
        return {
          cancelNotification,
          async showNotification({ type, title, message }: Request) {
            if ((await Notification.requestPermission()) !== 'granted')
              throw new Error('Notifications are not allowed');
            // The old notification is closed first, because one that replaces another makes no sound.
            cancelNotification({ type });
            const created = new Notification(title, { body: message, tag: type });
            created.onclick = () => {
              window.focus();
              created.close();
            };
            shown.set(type, created);
          },
        };
      };
