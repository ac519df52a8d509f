/** Lowest reporting level that is written for each tag; a tag that is missing here is written at CRITICAL only. */
const filter: Record<string, number> = {
  application: 4,
  repository: 4,
  workflow: 4,
  monitoring: 4,
  communication: 4,
  bluetooth: 4,
  scanner: 1,
  dravik: 4,
  drivetime: 4,
  geo: 4,
  settings: 4,
  messenger: 4,
  navigation: 4,
  groupage: 4,
  software: 4,
};

export const reporting = {
  filter,
  statistics: {
    sampleRate: 5, // minutes between two records, 0: none
    maxAge: 14, // days
  },
  maxAge: 14, // days
  maxFileSize: 128, // MiB
  automaticUploadInterval: 0, // minutes, 0: off
};
