import type { PluginFactory } from '../bridge';

interface Request {
  type: string;
  title: string;
  message: string;
}

/** Notifications of the browser. The first one makes it ask the driver. */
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
            // One that only takes the place of another would make no sound.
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
