import { type DateTime, moment } from '../../core/date';
import { defineProperty } from '../../core/defineProps';
import { JSONProperty } from '../../core/json';
import { Address } from './address';
import { cloned, copyOf, notCopied } from './copy';
import { Registration } from './registrationRecord';
import { TypedRecord } from './typedRecord';

interface CustomReference {
  type: string;
  value: string;
}

export interface HostSigner {
  name: string;
  type: string;
  signature?: { data: string; type: string };
}

/**
 * An account. The name of its member is the kind of account: `branch`, or a supplier, customer or principal with an
 * address.
 */
export interface HostAccount {
  branch?: { id?: string; no: string; name?: string };
  [kind: string]: unknown;
}

/** A booking of load carriers as the back-end keeps it. */
export class PackingAccountTransactionHost extends TypedRecord {
  addInfo: { customReferences?: CustomReference[]; signers?: HostSigner[] } | null = null;
  jobRefIdLabel = '';
  proRefIdLabel = '';
  @JSONProperty(Address) dispatcher = new Address();
  @JSONProperty(Address) addressee = new Address();
  checkpoint = 'NEUTRAL';
  destinationAccount: HostAccount = {};
  sourceAccount: HostAccount = {};
  /** Kind of carrier. */
  packingNo = '';
  packing: unknown[] = [];
  amount = 0;
  signers: HostSigner[] | null = null;
  differences: { count: number; reason: { code: string; text: string } }[] | null = null;
  customReferences: CustomReference[] | null = null;
  @JSONProperty(Registration) origin = new Registration();
  @defineProperty('DateTime') timestamp!: DateTime;

  constructor(timestamp: DateTime = moment()) {
    super();
    this.timestamp = timestamp;
  }

  /** Clones the booking, with the present time. */
  clone(): this {
    return copyOf(this, {
      dispatcher: cloned,
      addressee: cloned,
      packing: cloned,
      origin: cloned,
      timestamp: notCopied,
    });
  }
}
