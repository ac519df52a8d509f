import type { DateTime } from '../../core/date';
import { listOf } from '../../core/oneOrMore';
import type { ResultRows } from '../../device/sqlite/transaction';
import { AddInfo } from '../data/addInfo';
import type { ComObject } from '../data/comObject';
import { Message, MessagePriority } from '../data/message';
import { MessageSet } from '../data/messageSet';
import { toColumns } from './columnFields';
import { messageFields } from './mapping/messageColumns';
import type { ColumnValues } from './queryBuilder';
import type { Repository } from './repository';
import { saveRow, saveRowSql } from './savedRows';
import { joinSql, noteRowId, rawSql, type Sql, sql } from './sql';

export type SenderType = 'comObj' | 'vehicle' | 'driver' | 'device';

const TABLE = 'message';

/**
 * The columns that identify a sender or a recipient, without the prefix "sender_" or "recipient_". Older rows contain 0
 * if there is no device.
 */
const partyColumns: Record<SenderType, string> = {
  comObj: 'com_obj',
  vehicle: 'vehicle_no',
  driver: 'driver_no',
  device: 'deviceid',
};

const isNamed = (party: 'sender' | 'recipient', type: SenderType): string => {
  const column = `COALESCE(${party}_${partyColumns[type]}, '')`;
  return type === 'device' ? `CAST(${column} AS TEXT) NOT IN ('', '0')` : `${column} <> ''`;
};

const comObjectText = (comObject: ComObject) => (comObject.valid ? JSON.stringify(comObject) : '');

const columnsOf = (message: Message): ColumnValues => ({
  ...toColumns(messageFields, message),
  attachment_list: JSON.stringify(message.attachmentList),
  status_add_info: JSON.stringify(message.currentStatus.addInfo),
  send_state: 0,
  sender_com_obj: comObjectText(message.sender.comObj),
  recipient_com_obj: comObjectText(message.recipient.comObj),
  origin: JSON.stringify(message.origin),
});

const hasNumberOf = ({ messageId }: Message): Sql => sql`message_no = ${messageId} AND message_no <> ''`;

/**
 * How the row of a message is found if its own row was deleted: by the number of the message. If there is no such row,
 * the message was deleted, and stays deleted.
 */
const identityOf = (message: Message) => ({ isSame: hasNumberOf(message), recreateIfDeleted: false });

/** Text messages between drivers and dispatchers. */
export const messages = {
  /**
   * @param isDescending whether the newest message is read first. It is then the last one in the set, because a set
   * puts each message before the earlier ones.
   */
  async loadMessengerData(isDescending = true): Promise<MessageSet> {
    const order = rawSql(isDescending ? 'DESC' : 'ASC');
    return this._readMessages(await this.select(sql`SELECT * FROM message ORDER BY date_time ${order}`));
  },

  /** Returns the messages whose receipt is not confirmed to the back-end. */
  async loadUnconfirmedMessages(): Promise<Message[]> {
    const rows = await this.select(sql`SELECT * FROM message WHERE status_received_flag = 0`);
    return this._readMessages(rows).messages;
  },

  /** Returns the messages whose status is older than the time. */
  async retrieveExpiredMessages(time: DateTime): Promise<MessageSet> {
    return this._readMessages(
      await this.select(
        sql`SELECT * FROM message WHERE status_date_time < ${time.toISOString()} ORDER BY id`,
      ),
    );
  },

  /**
   * Stores new messages, and the last readers that the back-end reports in `metaSync`. If a message is already stored,
   * its other data do not change, and the record in the set gets the row id 0.
   */
  async saveMessagesFromServer({ messages, metaSync }: MessageSet): Promise<void> {
    await this.write(
      listOf(messages).map((message) => this._insertNewMessage(message)),
      listOf(metaSync).map(
        ({ messageId, user, dateTime }) =>
          sql`UPDATE message SET last_reader = ${user},
              last_read_date_time = COALESCE(${dateTime || null}, last_read_date_time)
            WHERE message_no = ${messageId}`,
      ),
    );
  },

  async saveMessageSet({ messages }: MessageSet): Promise<void> {
    await this.write(this.saveMessagesSql(messages));
  },

  /** Returns the statements that store messages, for the transaction that also queues their request. */
  saveMessagesSql(messages: readonly Message[]): Sql[] {
    return messages.map((message) =>
      message.dbId ? this.saveMessageSql(message) : this._insertNewMessage(message),
    );
  },

  saveSingleMessage(message: Message): Promise<void> {
    return saveRow(this, TABLE, message, columnsOf(message), identityOf(message));
  },

  /** Returns the statement that stores a message, for the transaction that also queues its request. */
  saveMessageSql(message: Message): Sql {
    return saveRowSql(this, TABLE, message, columnsOf(message), identityOf(message));
  },

  async deleteMessages(messages: readonly Message[]): Promise<void> {
    await this.write(this.deleteMessagesSql(messages));
  },

  deleteMessagesSql(messages: readonly Message[]): Sql[] {
    return messages.map(
      (message) => sql`DELETE FROM message WHERE id = ${message.dbId} OR ${hasNumberOf(message)}`,
    );
  },

  /**
   * Deletes the messages whose sender or recipient has one of these types, such as "driver". Returns the numbers of the
   * deleted messages.
   */
  async deleteAllMessagesForSenderType(types: readonly SenderType[]): Promise<string[]> {
    const conditions = types
      .filter((type) => type in partyColumns)
      .map((type) => rawSql(`${isNamed('sender', type)} OR ${isNamed('recipient', type)}`));
    if (conditions.length === 0) return [];
    const isMeant = joinSql(conditions, ' OR ');
    const [{ rows }] = await this.write(
      sql`SELECT message_no FROM message WHERE ${isMeant}`,
      sql`DELETE FROM message WHERE ${isMeant}`,
    );
    return rows.map(({ message_no }) => message_no as string);
  },

  /**
   * Counts the unread messages of dispatchers. A message comes from a dispatcher if its sender has no addressee,
   * vehicle, driver or device.
   */
  async retrieveNumberOfUnreadMessages(): Promise<{ normal: number; important: number; emergency: number }> {
    const types = Object.keys(partyColumns) as SenderType[];
    const isFromRoad = rawSql(types.map((type) => isNamed('sender', type)).join(' OR '));
    const rows = await this.select<{ priority: string; count: number }>(
      sql`SELECT priority, COUNT(*) AS count FROM message
        WHERE status_read_flag = 0 AND NOT (${isFromRoad}) GROUP BY priority`,
    );
    const countOf = (priority: MessagePriority) => rows.find((row) => row.priority === priority)?.count ?? 0;
    const [important, emergency] = [countOf(MessagePriority.Important), countOf(MessagePriority.Emergency)];
    // Includes messages without a priority, or with one that only a later version of the app knows.
    const normal = rows.reduce((sum, { count }) => sum + count, 0) - important - emergency;
    return { normal, important, emergency };
  },

  /** Returns the statement that adds a message, unless its number is stored already. */
  _insertNewMessage(message: Message): Sql {
    message.currentStatus.addInfo = new AddInfo();
    const isStored = sql`message_no = ${message.messageId}`;
    const columns = { id: this.nextAutoId(TABLE), ...columnsOf(message) };
    return noteRowId(this.qb.insertIfMissing(TABLE, columns, isStored), message);
  },

  _readMessages(rows: ResultRows): MessageSet {
    const set = new MessageSet(this.mdSettings.getSettings('core.messenger.threadMode'));
    for (const row of rows) set.addMessage(this.objectMapper.map(row, new Message(), 'message'));
    return set;
  },
} satisfies ThisType<Repository>;
