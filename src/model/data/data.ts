import { AddInfo } from './addInfo';
import { AdditionalText } from './additionalText';
import { Address } from './address';
import { AddressData } from './addressData';
import { CheckListElement } from './checkListElement';
import { CheckListResult } from './checkListResult';
import { CheckListStatus } from './checkListStatus';
import { ComObject } from './comObject';
import { CoupleState } from './coupleState';
import { Customer } from './customer';
import { DangerousGoods } from './dangerousGoods';
import { DangerousText } from './dangerousText';
import { Driver } from './driver';
import { EditPacking } from './editPacking';
import { ExtraService } from './extraService';
import { Fueling } from './fueling';
import { GeoDistance } from './geoDistance';
import { GeoFence } from './geoFence';
import { GeoPosition } from './geoPosition';
import { GeoCoord, GeoQuality } from './geoQuality';
import { Image } from './image';
import { ItemManagementTransaction } from './itemManagementTransaction';
import { LegitimationNo } from './legitimationNo';
import { LoadingUnit, StateSummaryListElement } from './loadingUnit';
import { LoadingUnitSet } from './loadingUnitSet';
import { Message } from './message';
import { MessageAttachment } from './messageAttachment';
import { MessageSet, MessageSyncElement } from './messageSet';
import { MessageStatus } from './messageStatus';
import { ItemStateSummaryListElement, MiscItem } from './miscItem';
import { OpeningHours } from './openingHours';
import { Packing } from './packing';
import { PackingAccountTransaction } from './packingAccountTransaction';
import { PackingAccountTransactionHost } from './packingAccountTransactionHost';
import { PackingDifference } from './packingDifference';
import { PackingStatus } from './packingStatus';
import { PackingType } from './packingType';
import { Payment } from './payment';
import { PositionInfo } from './positionInfo';
import { ReasonCode } from './reasonCode';
import { ReceiverRouting } from './receiverRouting';
import { Registration } from './registration';
import { RegistrationAddInfo } from './registrationAddInfo';
import { SatisfactionRating } from './satisfactionRating';
import { Subcontractor } from './subcontractor';
import { TachoArchiveComment } from './tachoArchiveComment';
import { TachoArchiveDriverEvent } from './tachoArchiveDriverEvent';
import { TachoArchiveEvent } from './tachoArchiveEvent';
import { TachoArchiveFault } from './tachoArchiveFault';
import { TachoArchiveInstruction } from './tachoArchiveInstruction';
import {
  TachoArchiveAppointment,
  TachoArchiveAppointmentTimestamps,
  TachoArchiveOrganizerTask,
} from './tachoArchiveOrganizerTask';
import {
  TachoArchiveSpecialActivity,
  TachoArchiveSpecialActivitySigner,
} from './tachoArchiveSpecialActivity';
import { TachoArchiveViolation } from './tachoArchiveViolation';
import { TrackingStatus } from './trackingStatus';
import { UnitPacking } from './unitPacking';
import { User } from './user';
import { Vehicle } from './vehicle';
import { VehicleCheckResult } from './vehicleCheckResult';
import { VehicleCheckStatus } from './vehicleCheckStatus';
import { VehicleType } from './vehicleType';

/** The records by the names under which they are created from stored and received data. */
export const data = {
  AddInfo,
  AdditionalText,
  Address,
  AddressData,
  CheckListElement,
  CheckListResult,
  CheckListStatus,
  ComObject,
  CoupleState,
  Customer,
  DangerousGoods,
  DangerousText,
  Driver,
  EditPacking,
  ExtraService,
  Fueling,
  GeoCoord,
  GeoDistance,
  GeoFence,
  GeoPosition,
  GeoQuality,
  Image,
  ItemManagementTransaction,
  ItemStateSummaryListElement,
  LegitimationNo,
  LoadingUnit,
  LoadingUnitSet,
  Message,
  MessageAttachment,
  MessageSet,
  MessageStatus,
  MessageSyncElement,
  MiscItem,
  OpeningHours,
  Packing,
  PackingAccountTransaction,
  PackingAccountTransactionHost,
  PackingDifference,
  PackingStatus,
  PackingType,
  Payment,
  PositionInfo,
  ReasonCode,
  ReceiverRouting,
  Registration,
  RegistrationAddInfo,
  SatisfactionRating,
  StateSummaryListElement,
  Subcontractor,
  TachoArchiveAppointment,
  TachoArchiveAppointmentTimestamps,
  TachoArchiveComment,
  TachoArchiveDriverEvent,
  TachoArchiveEvent,
  TachoArchiveFault,
  TachoArchiveInstruction,
  TachoArchiveOrganizerTask,
  TachoArchiveSpecialActivity,
  TachoArchiveSpecialActivitySigner,
  TachoArchiveViolation,
  TrackingStatus,
  UnitPacking,
  User,
  Vehicle,
  VehicleCheckResult,
  VehicleCheckStatus,
  StatusVehicleCheck: VehicleCheckStatus,
  VehicleType,
};
