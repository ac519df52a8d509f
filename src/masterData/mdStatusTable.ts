import { completeForeignStatus, completeStatus, type StatusProps, type StoredStatus } from './mdStatusProps';

/** Which status a task takes from those of the tasks below it. */
export interface FollowUpRule {
  /** A condition over the names of a counter. */
  rule: string;
  /** The statuses that fit, and the one that is set when the task has another. */
  status?: string[];
  def?: string;
}

interface StoredLevel {
  status?: Record<string, StoredStatus | null> | null;
  followUpRules?: FollowUpRule[] | null;
  /** Of the back-end only: its names are the values of the default statuses. */
  default?: object | null;
}

/** Checkpoint, then level such as "JOB". */
export type StatusMasterData = Record<string, Record<string, StoredLevel | null> | null>;

/** What is known of one level at one checkpoint. */
export interface StatusLevel {
  readonly statuses: Map<string, StatusProps>;
  /** Missing where only the back-end has statuses. */
  followUpRules?: FollowUpRule[];
}

function* blocksOf(data: StatusMasterData): Iterable<[checkpoint: string, levelName: string, StoredLevel]> {
  for (const [checkpoint, levels] of Object.entries(data))
    for (const [levelName, block] of Object.entries(levels ?? {})) yield [checkpoint, levelName, block ?? {}];
}

/** The statuses of the configuration, with those of the back-end over them. */
export class StatusTable {
  private readonly checkpoints = new Map<string, Map<string, StatusLevel>>();
  private readonly groups = new Map<string, Set<string>>();

  /** @param findImageRule the rule for photos of a checkpoint's foreign statuses, where the settings have one */
  constructor(
    configured: StatusMasterData,
    foreign: StatusMasterData,
    findImageRule: (checkpoint: string) => string | undefined,
  ) {
    for (const [checkpoint, levelName, { status, followUpRules }] of blocksOf(configured)) {
      const level = this.open(checkpoint, levelName);
      level.followUpRules = followUpRules ?? [];
      for (const [value, stored] of Object.entries(status ?? {}))
        level.statuses.set(value, completeStatus(stored));
    }
    for (const [checkpoint, levelName, { status, default: defaults }] of blocksOf(foreign)) {
      const { statuses } = this.open(checkpoint, levelName);
      const defaultValues = Object.keys(defaults ?? {});
      const imageRule = findImageRule(checkpoint);
      for (const [value, stored] of Object.entries(status ?? {}))
        statuses.set(value, completeForeignStatus(stored, defaultValues.includes(value), imageRule));
    }
  }

  find(checkpoint: string, level: string): StatusLevel | undefined {
    return this.checkpoints.get(checkpoint)?.get(level);
  }

  /** The follow-up groups of a level, whatever the checkpoint. */
  getGroups(levelName: string): Set<string> {
    let groups = this.groups.get(levelName);
    if (!groups) {
      groups = new Set();
      for (const levels of this.checkpoints.values())
        for (const { base } of levels.get(levelName)?.statuses.values() ?? []) groups.add(base.followUpGroup);
      groups.delete('');
      this.groups.set(levelName, groups);
    }
    return groups;
  }

  private open(checkpoint: string, levelName: string): StatusLevel {
    const levels = this.checkpoints.get(checkpoint) ?? new Map<string, StatusLevel>();
    const level = levels.get(levelName) ?? { statuses: new Map() };
    this.checkpoints.set(checkpoint, levels.set(levelName, level));
    return level;
  }
}
