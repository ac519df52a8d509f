import { evaluateExpression } from '../../core/codeBinder';
import { listOf } from '../../core/oneOrMore';
import { Address } from '../../model/data/address';
import type { GroupageVm } from '../groupageVm';
import type { Scan } from './newItemLabels';

/** The values of an address in the master data. */
type KnownAddress = Partial<Record<string, unknown>>;

export interface FoundAddress {
  address?: Address;
  /** The entry of the master data from which the address comes. */
  masterAddress?: object;
}

const POSTAL = [
  ...['name1', 'name2', 'name3', 'street', 'streetNumber', 'city', 'postcode', 'country'],
  ...['phoneNo', 'faxNo', 'email', 'contactName'],
];

/**
 * The master data in which addresses can be looked up by id. Each function returns the entry, and its values by the
 * names of `Address`.
 */
const sources: Partial<
  Record<
    string,
    (viewModel: GroupageVm, id: string, types: string[]) => Promise<{ found?: object; values: KnownAddress }>
  >
> = {
  async customer({ mdCustomer }, id) {
    await mdCustomer.load();
    const [found] = mdCustomer.getCustomerMasterData([id]);
    return { found, values: { ...found } };
  },
  async address({ mdAddress }, id, types) {
    await mdAddress.load();
    const [found] = mdAddress.getAddressMasterData([id], types);
    return { found, values: { ...found, id: found?.addrId } };
  },
  async principal({ mdAnonymous }, id) {
    await mdAnonymous.load();
    const [found] = mdAnonymous.getAnonymousMasterData('KESSAN_PRINCIPAL', [id]);
    return { found, values: { id: found?.id, name1: found?.name } };
  },
};

function fillAddress(values: KnownAddress, names: readonly string[]): Address {
  const address = new Address();
  for (const name of names) if (values[name] != null) Object.assign(address, { [name]: values[name] });
  return address;
}

const isRecord = (value: unknown): value is object => typeof value === 'object' && value !== null;

/** Evaluates expressions up to the first one that fails. */
function evaluateInTurn(texts: readonly (string | undefined)[], inputs: Record<string, unknown>): unknown[] {
  const values: unknown[] = [];
  try {
    for (const text of texts) values.push(text ? evaluateExpression(text, inputs) : undefined);
  } catch {
    // This is not an error: the expressions may use values that a scan does not have.
  }
  return values;
}

export const newItemAddresses = {
  /**
   * Returns the address that the settings determine, or an empty record if there is none.
   *
   * @param sourceExpression returns "customer", "address", "principal", or the address itself
   * @param typesExpression returns the types of addresses to search
   */
  async getAddressFromMasterData(
    idExpression: string | undefined,
    sourceExpression: string | undefined,
    typesExpression: string | undefined,
    scan: Scan,
  ): Promise<FoundAddress> {
    if (!sourceExpression) return {};
    const texts = [idExpression, sourceExpression, typesExpression];
    const [id, source, types] = evaluateInTurn(texts, { self: this.baseVm, barcode: scan });
    if (isRecord(source)) {
      const address =
        source instanceof Address ? source.clone() : fillAddress(source, ['matchcode', 'id', ...POSTAL]);
      return { address: Object.assign(address, { valid: true }) };
    }
    if (!id) return {};
    const typeList = typeof types === 'string' || Array.isArray(types) ? [...listOf<string>(types)] : [];
    const { found, values } = (await sources[String(source)]?.(this, String(id), typeList)) ?? { values: {} };
    const address = fillAddress(found ? values : { id }, ['id', ...POSTAL]);
    return { address: Object.assign(address, { valid: true }), masterAddress: found };
  },
} satisfies ThisType<GroupageVm>;
