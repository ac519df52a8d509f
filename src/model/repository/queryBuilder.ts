import { Service } from '../../core/dependencyInjection';
import { type TaskLevel, taskLevels } from '../data/taskLevel';
import {
  addInfo,
  address,
  processing,
  type RecordColumns,
  registration,
  statuses,
  tasks,
  trackPoint,
} from './recordColumns';
import { type BoundValue, isOneOf, joinSql, rawSql, Sql, sql } from './sql';

/** The parts of a query that read one record: its columns, renamed with a prefix, and its joins. */
export interface SelectPart {
  columns: Sql;
  joins: Sql;
}

/** A filter for tasks of one level. The query returns their row ids in a column "task_id". */
export interface LevelFilter {
  level: TaskLevel;
  select: Sql;
}

type FilterValues = string | number | readonly (string | number)[];

interface TaskFilter {
  /** Returns undefined if there are no values. */
  (level: TaskLevel, values: FilterValues): LevelFilter | undefined;
  /** Returns one filter for each `pieceSize` values, so that no statement gets too large. */
  (level: TaskLevel, values: FilterValues, pieceSize: number): LevelFilter[];
}

/** The values of columns by name. If a value is a query, the result of the query is stored. */
export type ColumnValues = Record<string, BoundValue | Sql>;

export interface NewProcessing {
  id: number;
  registrationId: number | null;
  processingRefId: string;
  hostProcessingRefId?: string | null;
  sendState: number;
  preliminary: boolean;
  parentId?: number | null;
  /** JSON text. */
  resumeData?: string | null;
}

/** The flag of statuses that never leave the device. */
const INTERNAL = 4;

const parentOf = (level: TaskLevel): TaskLevel | undefined => taskLevels[taskLevels.indexOf(level) - 1];

const combine = (...parts: SelectPart[]): SelectPart => ({
  columns: joinSql(
    parts.map(({ columns }) => columns),
    ', ',
  ),
  joins: joinSql(
    parts.map(({ joins }) => joins),
    ' ',
  ),
});

const part = (columns: readonly string[], joins: readonly string[] = []): SelectPart => ({
  columns: rawSql(columns.join(', ')),
  joins: rawSql(joins.join(' ')),
});

/**
 * Selects the columns of a record. The column "name1" is returned as "prefix__name1". For a nested record, alias and
 * prefix are extended by "__" and its name.
 */
function selectRecord({ columns, nested = {} }: RecordColumns, alias: string, prefix: string): SelectPart {
  const own = part(columns.map((column) => `${alias}.${column} AS ${prefix}__${column}`));
  const others = Object.entries(nested).map(([name, record]) => {
    const inner = `${alias}__${name}`;
    const join = rawSql(`LEFT JOIN ${record.table} AS ${inner} ON ${inner}.id = ${alias}.${record.key}`);
    const { columns, joins } = selectRecord(record, inner, `${prefix}__${name}`);
    return { columns, joins: sql`${join} ${joins}` };
  });
  return combine(own, ...others);
}

/** Selects the ids of tasks on the target level: the tasks that the filter finds, or the tasks above or below them. */
function selectRelated(target: TaskLevel, { level, select }: LevelFilter): Sql {
  const end = taskLevels.indexOf(target);
  const step = Math.sign(end - taskLevels.indexOf(level));
  const joins: string[] = [];
  let id = 'access_filter.task_id';
  for (let index = taskLevels.indexOf(level); index !== end; index += step) {
    const [near, far] = [taskLevels[index], taskLevels[index + step]];
    const relation = step > 0 ? `rel_${near}_${far}` : `rel_${far}_${near}`;
    joins.push(`JOIN ${relation} ON ${relation}.task_${near}_id = ${id}`);
    id = `${relation}.task_${far}_id`;
  }
  return sql`SELECT DISTINCT ${rawSql(id)} AS task_id FROM (${select}) AS access_filter ${rawSql(joins.join(' '))}`;
}

/** Joins the tasks of a level with the tour that they belong to. */
function joinProcess(level: TaskLevel): SelectPart {
  const joins: string[] = [];
  let child = level;
  for (let parent = parentOf(child); parent; parent = parentOf(child)) {
    const relation = `rel_${parent}_${child}`;
    joins.push(
      `LEFT JOIN ${relation} ON ${relation}.task_${child}_id = task_${child}.id`,
      `LEFT JOIN task_${parent} ON task_${parent}.id = ${relation}.task_${parent}_id`,
    );
    child = parent;
  }
  joins.push('LEFT JOIN pro ON pro.id = task_pro.pro_id');
  return part(['pro.ref_id AS pro__ref_id', 'task_pro.task_ref_id AS pro__task_ref_id'], joins);
}

function filterBy(column: 'id' | 'task_ref_id' | 'task_group_id'): TaskFilter {
  const filter = (level: TaskLevel, values: readonly BoundValue[]): LevelFilter => ({
    level,
    select: sql`SELECT id AS task_id FROM ${rawSql(`task_${level}`)} WHERE ${isOneOf(column, values)}`,
  });
  return ((level: TaskLevel, values: FilterValues, pieceSize?: number) => {
    const list = ([] as BoundValue[]).concat(values);
    if (!pieceSize) return list.length > 0 ? filter(level, list) : undefined;
    const filters: LevelFilter[] = [];
    for (let start = 0; start < list.length; start += pieceSize)
      filters.push(filter(level, list.slice(start, start + pieceSize)));
    return filters;
  }) as TaskFilter;
}

const toInsert = (value: BoundValue | Sql): Sql => (value instanceof Sql ? sql`(${value})` : sql`${value}`);

/**
 * Returns the placeholders and values of a row. No object is created for each column, because a depot has tens of
 * thousands of rows.
 */
function listValues(values: ColumnValues): Sql {
  const texts: string[] = [];
  const bound: BoundValue[] = [];
  for (const value of Object.values(values)) {
    if (value instanceof Sql) {
      texts.push(`(${value.text})`);
      bound.push(...value.values);
    } else {
      texts.push('?');
      bound.push(value);
    }
  }
  return new Sql(texts.join(', '), bound);
}

function insert(verb: 'INSERT' | 'REPLACE', table: string, values: ColumnValues, tail?: Sql): Sql {
  const target = `${verb} INTO ${table} (${Object.keys(values).join(', ')})`;
  const list = listValues(values);
  return tail
    ? new Sql(`${target} SELECT ${list.text} ${tail.text}`, [...list.values, ...tail.values])
    : new Sql(`${target} VALUES (${list.text})`, list.values);
}

/** Composes statements that depend on a level or on a list of columns. It does not run them. */
@Service()
export class QueryBuilder {
  readonly filterTaskRefId = filterBy('task_ref_id');
  readonly filterTaskGroupId = filterBy('task_group_id');
  readonly filterTaskId = filterBy('id');

  /** Returns a filter that finds all tasks of the level. */
  filterNothing(level: TaskLevel): LevelFilter {
    return { level, select: rawSql(`SELECT id AS task_id FROM task_${level}`) };
  }

  /** Selects tasks. A task with several parents has one row for each. */
  createTaskQuery(level: TaskLevel, alias: string, prefix: string): SelectPart {
    const item = `${alias}__item`;
    const itemColumns = [`${item}.ref_id AS ${prefix}__ref_id`];
    if (level === 'pro')
      itemColumns.push(`${item}.server_processing_opened AS ${prefix}__server_processing_opened`);
    const own = combine(
      selectRecord(tasks[level], alias, prefix),
      part(itemColumns, [`JOIN ${level} AS ${item} ON ${item}.id = ${alias}.${level}_id`]),
    );

    const parent = parentOf(level);
    if (!parent) return own;
    const [relation, parentTask, parentItem] = ['rel', 'task', 'item'].map(
      (name) => `${alias}__parent_${name}`,
    );
    const parents = part(
      [`${relation}.id AS ${prefix}__parent_rel_id`, `${parentTask}.id AS ${prefix}__parent_task_id`],
      [
        `LEFT JOIN rel_${parent}_${level} AS ${relation} ON ${relation}.task_${level}_id = ${alias}.id`,
        `LEFT JOIN task_${parent} AS ${parentTask} ON ${parentTask}.id = ${relation}.task_${parent}_id`,
        `LEFT JOIN ${parent} AS ${parentItem} ON ${parentItem}.id = ${parentTask}.${parent}_id`,
      ],
    );
    return combine(own, parents);
  }

  createStatusQuery(level: TaskLevel, alias: string, prefix: string): SelectPart {
    return selectRecord(statuses[level], alias, prefix);
  }

  createAddInfoQuery(alias: string, prefix: string): SelectPart {
    return selectRecord(addInfo, alias, prefix);
  }

  createAddressQuery(alias: string, prefix: string): SelectPart {
    return selectRecord(address, alias, prefix);
  }

  createProcessingQuery(alias: string, prefix: string): SelectPart {
    return selectRecord(processing, alias, prefix);
  }

  createRegistrationQuery(alias: string, prefix: string): SelectPart {
    return selectRecord(registration, alias, prefix);
  }

  /**
   * Selects tasks of a level: the tasks that the filter finds, or the tasks above or below them.
   *
   * @param attributes the columns to select; if missing, whole tasks with their statuses
   */
  getGroupageforLevel(
    level: TaskLevel,
    filter: LevelFilter,
    attributes?: Record<TaskLevel, SelectPart>,
  ): Sql {
    const { columns, joins } =
      attributes?.[level] ??
      combine(
        this.createTaskQuery(level, 'task', 'task'),
        this.createStatusQuery(level, 'target', 'tar'),
        this.createStatusQuery(level, 'current', 'status'),
      );
    const whole = rawSql(`
      LEFT JOIN task_${level} AS task ON task.id = mapping.task_id
      LEFT JOIN status_${level} AS target ON target.id = task.target_status_id
      LEFT JOIN status_${level} AS current ON current.id = task.current_status_id`);
    return sql`SELECT ${columns} FROM (${selectRelated(level, filter)}) AS mapping ${attributes ? rawSql('') : whole} ${joins}`;
  }

  /** Returns attributes for `getGroupageforLevel` that select only the ids of the tasks. */
  dataAttributesId(): Record<TaskLevel, SelectPart> {
    const id = part(['mapping.task_id AS id']);
    return { pro: id, tra: id, job: id, uni: id };
  }

  /** Selects the statuses of all processings in a send state, with their tasks. */
  getUnsentStatus(level: TaskLevel, sendState: number): Sql {
    const task = `task_${level}`;
    const parts = combine(
      this.createProcessingQuery('processing', 'processing'),
      this.createTaskQuery(level, task, 'task'),
      this.createStatusQuery(level, 'current', 'status'),
      this.createStatusQuery(level, 'target', 'tar'),
      this.createRegistrationQuery('reg', 'reg'),
      ...(level === 'pro' ? [] : [joinProcess(level)]),
    );
    const sources = rawSql(`processing
      JOIN registration AS reg ON reg.id = processing.registration_id
      JOIN status_${level} AS current
        ON current.processing_id = processing.id AND (COALESCE(current.group_flags, 0) & ${INTERNAL}) = 0
      JOIN ${task} ON ${task}.id = current.task_id
      JOIN status_${level} AS target ON target.id = ${task}.target_status_id`);
    return sql`SELECT ${parts.columns} FROM ${sources} ${parts.joins} WHERE processing.send_state = ${sendState}`;
  }

  /** Selects the tasks that were created on the device within processings in a send state. */
  getUnsentTask(level: TaskLevel, sendState: number): Sql {
    const parts = combine(
      this.createProcessingQuery('processing', 'processing'),
      this.createTaskQuery(level, 'task', 'task'),
      this.createStatusQuery(level, 'current', 'status'),
      this.createStatusQuery(level, 'target', 'tar'),
      this.createRegistrationQuery('reg', 'reg'),
    );
    const parentColumns = rawSql(
      level === 'pro'
        ? ''
        : `, task__parent_task.task_ref_id AS task__parent_task_ref_id,
          task__parent_task.host_task_ref_id AS task__parent_host_task_ref_id,
          task__parent_item.ref_id AS task__parent_ref_id`,
    );
    const sources = rawSql(`processing
      JOIN registration AS reg ON reg.id = processing.registration_id
      JOIN status_${level} AS target ON target.processing_id = processing.id
      JOIN task_${level} AS task ON task.id = target.task_id
      JOIN status_${level} AS current ON current.id = task.current_status_id`);
    return sql`SELECT ${parts.columns}${parentColumns} FROM ${sources} ${parts.joins}
      WHERE target.value = 'REG' AND processing.send_state = ${sendState}`;
  }

  /** Selects the points of all tracks, with the registrations that they belong to. */
  getGeoTrackByRegistration(): Sql {
    const { columns, joins } = combine(
      selectRecord(trackPoint, 'geo', 'geo'),
      this.createRegistrationQuery('reg', 'reg'),
    );
    return sql`SELECT ${columns} FROM geo_track AS geo
      LEFT JOIN registration AS reg ON reg.id = geo.registration_id ${joins}`;
  }

  /**
   * @param tail the rest of a SELECT after the values, such as "FROM … WHERE …". If the SELECT finds no row, no row is
   * added.
   */
  insertIntoTable(table: string, values: ColumnValues, tail?: Sql): Sql {
    return insert('INSERT', table, values, tail);
  }

  /** Adds a row, unless the table already has a row that meets the condition. */
  insertIfMissing(table: string, values: ColumnValues, condition: Sql): Sql {
    const found = sql`SELECT 1 FROM ${rawSql(table)} WHERE ${condition}`;
    return insert('INSERT', table, values, sql`WHERE NOT EXISTS (${found})`);
  }

  /**
   * Adds a row, or replaces the one with the same key.
   *
   * @param tail as for `insertIntoTable`
   */
  replaceInTable(table: string, values: ColumnValues, tail?: Sql): Sql {
    return insert('REPLACE', table, values, tail);
  }

  /** Changes the rows that meet the condition. Without a condition, all rows are changed. */
  updateTable(table: string, values: ColumnValues, condition?: Sql): Sql {
    const changes = Object.entries(values).map(
      ([column, value]) => sql`${rawSql(column)} = ${toInsert(value)}`,
    );
    const update = sql`UPDATE ${rawSql(table)} SET ${joinSql(changes, ', ')}`;
    return condition ? sql`${update} WHERE ${condition}` : update;
  }

  insertProcessing(processing: NewProcessing): Sql {
    return this.insertIntoTable('processing', {
      id: processing.id,
      send_state: processing.sendState,
      registration_id: processing.registrationId,
      processing_ref_id: processing.processingRefId,
      host_processing_ref_id: processing.hostProcessingRefId,
      preliminary: processing.preliminary,
      parent_id: processing.parentId,
      resume_data: processing.resumeData,
    });
  }

  /** @param processingProcess JSON text; if missing, the stored one stays */
  updateProcessing(id: number | Sql, sendState: number, processingProcess?: string): Sql {
    const values: ColumnValues = { send_state: sendState };
    if (processingProcess) values.processing_process = processingProcess;
    return this.updateTable('processing', values, sql`id = ${toInsert(id)}`);
  }

  deleteProcessing(id: number | Sql): Sql {
    return sql`DELETE FROM processing WHERE id = ${toInsert(id)}`;
  }
}
