import { completeForeignStatus, completeStatus, type StatusProps, type StoredStatus } from './mdStatusProps';

/** A rule that determines the status of a task by the statuses of the tasks below it. */
export interface FollowUpRule {
  /** A condition on the numbers of a `StatusCounter`, such as "OK + LOST == items". */
  rule: string;
  /** The statuses that the task may keep. If it has another status, it gets the status `def`. */
  status?: string[];
  def?: string;
}

interface StoredLevel {
  status?: Record<string, StoredStatus | null> | null;
  followUpRules?: FollowUpRule[] | null;
  /** Only sent by the back-end. The names of its members are the default statuses. */
  default?: object | null;
}

/** Statuses and rules by checkpoint, then by level, such as "JOB". */
export type StatusMasterData = Record<string, Record<string, StoredLevel | null> | null>;

/** The statuses and rules of one level at one checkpoint. */
export interface StatusLevel {
  readonly statuses: Map<string, StatusProps>;
  /** Missing if only the back-end has statuses for this level. */
  followUpRules?: FollowUpRule[];
}

function* blocksOf(data: StatusMasterData): Iterable<[checkpoint: string, levelName: string, StoredLevel]> {
  for (const [checkpoint, levels] of Object.entries(data))
    for (const [levelName, block] of Object.entries(levels ?? {})) yield [checkpoint, levelName, block ?? {}];
}

/** The statuses of the configuration. Statuses from the back-end are added, or replace those with the same value. */
export class StatusTable {
  private readonly checkpoints = new Map<string, Map<string, StatusLevel>>();
  private readonly groups = new Map<string, Set<string>>();

  /**
   * @param findImageRule returns the photo rule for statuses that the back-end has added at a checkpoint, or undefined
   */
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

  /** Returns the follow-up groups of all statuses that tasks of this level can have, at any checkpoint. */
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
