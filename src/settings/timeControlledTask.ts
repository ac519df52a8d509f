/** A task that runs once a day at `firstExecuteTime` ("HH:mm"), or every `intervall` minutes. */
interface TimeControlledTask {
  firstExecuteTime?: string;
  intervall?: number;
}

export const timeControlledTask = () => ({ enable: false, entries: [] as TimeControlledTask[] });
