/** The levels of tour data from the top: tour, stop, consignment, package. Each task may have several parents. */
export const taskLevels = ['pro', 'tra', 'job', 'uni'] as const;

export type TaskLevel = (typeof taskLevels)[number];

export const forLevels = <Value>(make: (level: TaskLevel) => Value): Record<TaskLevel, Value> => ({
  pro: make('pro'),
  tra: make('tra'),
  job: make('job'),
  uni: make('uni'),
});
