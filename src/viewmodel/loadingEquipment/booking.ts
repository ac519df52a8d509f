/*
 * Turns the counts of the exchange rows into transactions between the branch and a partner and
 * hands them to the model to be queued. `sendPackingData` walks through `packingData` and has one
 * transaction built for each count that is not zero, with the accounts swapped between the two
 * directions. Signatures, names and the vehicle number are read from the view model's observables
 * at that moment, so they must be filled in before the call. The model answers later, and a
 * failure ends up in the reporting, not with the caller.
 */
import { ReportingLevel } from '../../device/reporting';
import { Address } from '../../model/data/address';
import type { PackingColumn } from '../../model/data/editPacking';
import {
  type HostAccount,
  type HostSigner,
  PackingAccountTransactionHost,
} from '../../model/data/packingAccountTransactionHost';
import type { LoadingEquipmentVm } from '../loadingEquipmentVm';
import { countOrZero } from '../packing/row';

/**
 * The setting "none" counts as no type, like a missing one.
 */
const isType = (type: string | undefined): type is string => !!type && type !== 'none';

/** Books exchanged load carriers from one account to another, with signatures. */
export const booking = {
  /** Deletes the signature that was given last, so that this person can sign again. */
  resetSignatureData(): void {
    // The length, not the picture, decides whether the co-signer has signed. While it is 0, the
    // first signature goes; otherwise the co-signature goes first, and a second call removes the
    // first signature.
    const isCoSigned = this.coSignatureLength() !== 0;
    if (this.signature() && !isCoSigned) {
      this.signature('');
      this.signatureLength(0);
    } else if (this.coSignature()) {
      this.coSignature('');
      this.coSignatureLength(0);
    }
  },

  // Returns undefined if there is neither a name nor a picture, so callers must filter the result.
  _extractSigner(isCoSigner = false): HostSigner | undefined {
    const { signer, coSigner } = this.settings.signature ?? {};
    const name = isCoSigner ? this.coSignerName() : this.signerName();
    const picture = isCoSigner ? this.coSignature() : this.signature();
    const type = isCoSigner ? (isType(coSigner) ? coSigner : 'SUPPLIER') : signer || 'CUSTOMER';
    if (!name && !picture) return undefined;
    // The type is added only with a name. The picture loses the head of its data URL:
    // "data:image/png;base64,QUJD" becomes "QUJD".
    return {
      ...(name && { name, type: type.toUpperCase() }),
      ...(picture && { signature: { type: 'PNG', data: picture.split('base64,')[1] ?? '' } }),
    } as HostSigner;
  },

  /** Books the load carriers that were given and taken back. Returns whether there were any. */
  sendPackingData(accountId: string): boolean {
    const transactions: PackingAccountTransactionHost[] = [];
    for (const [, current] of this.packingData()) {
      // A delivery goes from the partner to the branch, a return from the branch to the partner.
      // One row with both counts gives two transactions.
      const partner = this._getPartnerAccount(accountId);
      const branch = this._getBranchAccount();
      if (countOrZero(current.deliver))
        transactions.push(this._makeTransaction(current, 'deliver', partner, branch));
      if (countOrZero(current.return))
        transactions.push(this._makeTransaction(current, 'return', branch, partner));
    }
    if (transactions.length === 0) return false;
    // The call does not wait for the queue, so true means only that there was something to book.
    // Without the catch, a failure would be an unhandled rejection.
    this.doTransaction(transactions).catch((error) => {
      const text = `Booking could not be queued: ${error instanceof Error ? error.message : error}`;
      const module = 'viewmodel/loadingEquipmentVm';
      this.reporting.report(ReportingLevel.CRITICAL, ['application'], module, 'sendPackingData', text);
    });
    return true;
  },

  _getBranchAccount(): HostAccount {
    return { branch: { no: this.baseVm.registration.branch() } };
  },

  // The type becomes the name of the member: "supplier" with the id "K1" gives `{ supplier: { id:
  // 'K1' } }`.
  _getPartnerAccount(id: string): HostAccount {
    const type = this.addressType();
    return type === 'branch' ? this._getBranchAccount() : { [type]: Object.assign(new Address(), { id }) };
  },

  _makeTransaction(
    current: PackingColumn,
    side: 'deliver' | 'return',
    sourceAccount: HostAccount,
    destinationAccount: HostAccount,
  ): PackingAccountTransactionHost {
    const { editVehicleRegNo, signature } = this.settings;
    const signers: (HostSigner | undefined)[] = [];
    // A missing setting counts as enabled; only "no" leaves out the signers.
    if (signature?.enable !== 'no') {
      if (this.signatureLength() > 0) signers.push(this._extractSigner());
      if (this.coSignatureLength() > 0) signers.push(this._extractSigner(true));
    }
    const known = signers.filter((signer): signer is HostSigner => !!signer);
    const addInfo = {
      ...(editVehicleRegNo && { customReferences: [{ type: 'Vehicle', value: this.vehicleRegNo() }] }),
      ...(known.length > 0 && { signers: known }),
    };
    // Without a vehicle reference and signers, `addInfo` is null and not an empty object.
    return Object.assign(new PackingAccountTransactionHost(), {
      packingNo: current.packingId,
      amount: countOrZero(current[side]),
      sourceAccount,
      destinationAccount,
      addInfo: Object.keys(addInfo).length > 0 ? addInfo : null,
    });
  },

  doTransaction(transactions: readonly PackingAccountTransactionHost[]): Promise<void> {
    return this.model.requestDoLoadingEquipmentTransaction(transactions);
  },
} satisfies ThisType<LoadingEquipmentVm>;
