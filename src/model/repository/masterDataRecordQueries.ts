import { type DateTime, parseDateTime } from '../../core/date';
import { isTruthy, keep } from '../../core/fields';
import { AddressData } from '../data/addressData';
import { Customer } from '../data/customer';
import { toColumns } from './columnFields';
import { toJsonColumn } from './jsonColumn';
import { addressDataFields, customerFields } from './mapping/masterDataColumns';
import type { Repository } from './repository';
import { isOneOf, rawSql, type Sql, sql, where } from './sql';

/** Master data of a type that only settings and packages of screens know. */
export interface AnonymousMasterData {
  type: string;
  id: string;
  // biome-ignore lint/suspicious/noExplicitAny: only settings and packages know its structure
  content: any;
}

/** Returns the condition that a column has one of the values. An empty list selects all rows. */
const isListed = (column: string, values: string[] = []): Sql[] =>
  values.length > 0 ? [isOneOf(column, values)] : [];

const isOfType = (column: string, type?: string): Sql[] =>
  type === undefined ? [] : [sql`${rawSql(column)} = ${type}`];

const deleteAddresses = (type: string) => sql`DELETE FROM md_address_data WHERE addr_type = ${type}`;
const deleteCustomers = sql`DELETE FROM md_customer`;
const deleteAnonymous = (type: string) => sql`DELETE FROM md_anonymous WHERE type = ${type}`;

async function loadLastUpdate(
  repository: Repository,
  table: string,
  conditions: Sql[] = [],
): Promise<DateTime | undefined> {
  const [row] = await repository.select<{ time: string | null }>(
    sql`SELECT MAX(update_date_time) AS time FROM ${rawSql(table)} ${where(conditions)}`,
  );
  return row?.time ? parseDateTime(row.time) : undefined;
}

/**
 * Deletes the time of the last update, so that the next request fetches everything again. The stored data are kept
 * until the back-end has answered.
 */
async function expire(repository: Repository, table: string, conditions: Sql[] = []): Promise<void> {
  await repository.write(sql`UPDATE ${rawSql(table)} SET update_date_time = '' ${where(conditions)}`);
}

/**
 * Master data that are updated record by record. A request contains the time of the last update, so the back-end only
 * sends records that are new or changed since then.
 */
export const masterDataRecords = {
  async loadAddressMasterData(types?: string[]): Promise<AddressData[]> {
    const rows = await this.select(sql`SELECT * FROM md_address_data ${where(isListed('addr_type', types))}`);
    return rows.map((row) => this.objectMapper.map(row, new AddressData(), 'addressData'));
  },

  /**
   * Stores new and changed addresses.
   *
   * @param completeType a type of which `addresses` contains all. Other stored addresses of this type are deleted.
   */
  async updateAddressMasterData(
    addresses: AddressData[],
    requestTime: DateTime,
    completeType?: string,
  ): Promise<void> {
    await this.write(
      ...(completeType === undefined ? [] : [deleteAddresses(completeType)]),
      addresses.map((address) => {
        const { remark1, addressGroups, geoFence } = address;
        return this.qb.replaceInTable('md_address_data', {
          ...toColumns(addressDataFields, address),
          update_date_time: requestTime.toISOString(),
          geo_fence: geoFence && JSON.stringify(geoFence),
          json_obj: toJsonColumn(keep(isTruthy, { remark1, addressGroups })),
        });
      }),
    );
  },

  loadLastAddressMasterDataUpdateDateTime(type: string): Promise<DateTime | undefined> {
    return loadLastUpdate(this, 'md_address_data', isOfType('addr_type', type));
  },

  expireAddressMasterData(type: string): Promise<void> {
    return expire(this, 'md_address_data', isOfType('addr_type', type));
  },

  async deleteAddressMasterData(type: string): Promise<void> {
    await this.write(deleteAddresses(type));
  },

  async loadCustomerMasterData(ids?: string[]): Promise<Customer[]> {
    const rows = await this.select(sql`SELECT * FROM md_customer ${where(isListed('id', ids))}`);
    return rows.map((row) => this.objectMapper.map(row, new Customer(), 'customerMasterData'));
  },

  /**
   * Stores new and changed customers.
   *
   * @param isComplete whether `customers` contains all. Other stored customers are then deleted.
   */
  async updateCustomerMasterData(
    customers: Customer[],
    requestTime: DateTime,
    isComplete = false,
  ): Promise<void> {
    await this.write(
      ...(isComplete ? [deleteCustomers] : []),
      customers.map((customer) => {
        const { tourMasterData, geoFence } = customer;
        return this.qb.replaceInTable('md_customer', {
          ...toColumns(customerFields, customer),
          update_date_time: requestTime.toISOString(),
          geo_fence: geoFence && JSON.stringify(geoFence),
          json_obj: toJsonColumn(keep(isTruthy, { tourMasterData })),
        });
      }),
    );
  },

  loadLastCustomerMasterDataUpdateDateTime(): Promise<DateTime | undefined> {
    return loadLastUpdate(this, 'md_customer');
  },

  expireCustomerMasterData(): Promise<void> {
    return expire(this, 'md_customer');
  },

  async deleteCustomerMasterData(): Promise<void> {
    await this.write(deleteCustomers);
  },

  async loadAnonymousMasterData(type?: string, ids?: string[]): Promise<AnonymousMasterData[]> {
    const rows = await this.select<AnonymousMasterData & { content: string }>(
      sql`SELECT type, id, content FROM md_anonymous
        ${where([...isOfType('type', type), ...isListed('id', ids)])}`,
    );
    return rows.map((row) => ({ ...row, content: JSON.parse(row.content) }));
  },

  /**
   * Stores new and changed elements of a type.
   *
   * @param isComplete whether all elements of the type are given. Other stored ones are then deleted.
   */
  async updateAnonymousMasterData(
    type: string,
    elements: { id: string }[],
    requestTime: DateTime,
    isComplete = false,
  ): Promise<void> {
    await this.write(
      ...(isComplete ? [deleteAnonymous(type)] : []),
      elements.map((element) =>
        this.qb.replaceInTable('md_anonymous', {
          type,
          id: element.id,
          update_date_time: requestTime.toISOString(),
          content: JSON.stringify(element),
        }),
      ),
    );
  },

  loadLastAnonymousMasterDataUpdateDateTime(type: string): Promise<DateTime | undefined> {
    return loadLastUpdate(this, 'md_anonymous', isOfType('type', type));
  },

  expireAnonymousMasterData(type: string): Promise<void> {
    return expire(this, 'md_anonymous', isOfType('type', type));
  },

  async deleteAnonymousMasterData(type: string): Promise<void> {
    await this.write(deleteAnonymous(type));
  },
} satisfies ThisType<Repository>;
