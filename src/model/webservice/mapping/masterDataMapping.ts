import { isTruthy, keep } from '../../../core/fields';
import { type MappingTable, toRecord } from '../../../core/objectMapper';
import type { HostRecord } from '../../../core/objectSerializer';
import type { AddressData } from '../../data/addressData';
import type { Customer, TourMasterData } from '../../data/customer';
import { hostFields } from '../hostFields';
import { readGeoFence } from './addressMapping';

interface HostAddressGroup {
  Id?: string;
  Name?: string;
  Label?: string;
}

export const readAddressGroups = (groups: HostAddressGroup[]) =>
  groups.map(({ Id, Name, Label }) => ({ id: Id || null, name: Name || '', label: Label || '' }));

/**
 * The data that an address has if it is a customer, a supplier or a principal. The members are the same for all three.
 */
interface HostPartner {
  OrderCode?: string;
  LiftRequired?: boolean;
  EnablePackingAccount?: boolean;
  Remark1?: string;
}

interface HostTourMasterData {
  No?: string;
  Label?: string;
  Type?: string;
  SignatureType?: string;
  StopType?: number;
  BoxAvailable?: boolean;
  LoadingWithoutCheck?: boolean;
}

const readTourMasterData = (tour: HostTourMasterData): TourMasterData => ({
  no: tour.No || '',
  label: tour.Label || '',
  type: tour.Type || 'UNKNOWN',
  signatureType: tour.SignatureType || 'UNKNOWN',
  stopType: tour.StopType || 0,
  boxAvailable: tour.BoxAvailable || false,
  loadingWithoutCheck: tour.LoadingWithoutCheck || false,
});

interface HostPrincipal {
  No?: string;
  Name?: string;
  RegisteredReturnsOnly?: boolean;
  SignatureType?: string;
}

export const masterDataMappings: MappingTable = {
  addressData: {
    setValues: toRecord({
      ...hostFields<AddressData>('addrId', 'name1', 'name2', 'name3', 'street', 'streetNumber', 'city'),
      ...hostFields<AddressData>('country', 'addrType', 'phoneNo', 'faxNo', 'email', 'contactName'),
      ...hostFields<AddressData>('latitude', 'longitude', 'branch'),
      PostCode: 'postcode',
      Domicile: 'domicile',
      District: 'district',
      Province: 'province',
      Infotext: 'infoText',
      MobileNo: 'mobileNo',
      Matchcode: 'matchcode',
    }),
    final: [
      readGeoFence,
      (address: AddressData, _context, { AddressGroups, CustomerData, SupplierData, PrincipalData }) => {
        if (Array.isArray(AddressGroups)) address.addressGroups = readAddressGroups(AddressGroups);
        for (const partner of [CustomerData, SupplierData, PrincipalData] as (HostPartner | undefined)[])
          Object.assign(
            address,
            keep(isTruthy, {
              orderCode: partner?.OrderCode,
              liftRequired: partner?.LiftRequired,
              enablePackingAccount: partner?.EnablePackingAccount,
            }),
          );
        if (CustomerData?.Remark1) address.remark1 = CustomerData.Remark1;
      },
    ],
  },
  customerMasterData: {
    setValues: toRecord({
      CustomerNumber: 'id',
      ...hostFields<Customer>('name1', 'name2', 'name3', 'street', 'streetNumber', 'city', 'country'),
      ...hostFields<Customer>('email', 'contactName', 'liftRequired', 'branch'),
      ZipCode: 'postcode',
      Phone: 'phoneNo',
      Telefax: 'faxNo',
    }),
    final: [
      readGeoFence,
      (customer: Customer, _context, { Anonymous }) => {
        const elements: HostRecord[] = Anonymous?.AnonymousSchemaElementList ?? [];
        const tours = elements.find(({ Key }) => Key === 'KessanCustomerMasterData')?.Value as
          | { TourMasterDataList?: HostTourMasterData[] }
          | undefined;
        if (tours) customer.tourMasterData = (tours.TourMasterDataList ?? []).map(readTourMasterData);
      },
    ],
  },
  'AnonymousMasterData.KESSAN_PRINCIPAL': {
    final(answer: { data: unknown }, _context, { DataKessan }) {
      const principals: HostPrincipal[] = DataKessan?.PrincipalMasterData ?? [];
      answer.data = principals.map((principal) => ({
        id: principal.No || '',
        no: principal.No || '',
        name: principal.Name || '',
        registeredReturnsOnly: principal.RegisteredReturnsOnly || false,
        signatureType: principal.SignatureType || 'UNKNOWN',
      }));
    },
  },
};
