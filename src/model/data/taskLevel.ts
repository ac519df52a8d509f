/** The levels of tour data from the top: tour, stop, consignment, package. Each task may have several parents. */
export const taskLevels = ['pro', 'tra', 'job', 'uni'] as const;

export type TaskLevel = (typeof taskLevels)[number];
