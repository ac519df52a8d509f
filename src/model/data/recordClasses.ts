import { EditState } from '../utils/appConstants';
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
import { Collection } from './groupage/collection';
import { GroupageSet } from './groupage/groupageSet';
import { JobCollection } from './groupage/jobCollection';
import { TaskCollection } from './groupage/taskCollection';
import { ProcessCollection, TransactionCollection, UnitCollection } from './groupage/taskCollections';
import { TransactionMatch } from './groupage/transactionMatch';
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
import { RegistrationAddInfo } from './registrationAddInfo';
import { Registration } from './registrationRecord';
import { SatisfactionRating } from './satisfactionRating';
import { ChamberData } from './status/chamberData';
import { groupFlagBitmask } from './status/groupFlag';
import { JobStatus } from './status/jobStatus';
import { PaymentSignature } from './status/paymentSignature';
import { ProcessStatus } from './status/processStatus';
import { TransactionStatus } from './status/transactionStatus';
import { UnitStatus } from './status/unitStatus';
import { Subcontractor } from './subcontractor';
import { TachoArchiveComment, TachoArchiveCommentDocument } from './tachoArchiveComment';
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
import { Job } from './task/job';
import { MasterUnit } from './task/masterUnit';
import { Process } from './task/process';
import { Processing } from './task/processing';
import { Relation } from './task/relation';
import { Transaction } from './task/transaction';
import { Unit } from './task/unit';
import { TrackingStatus } from './trackingStatus';
import { UnitPacking } from './unitPacking';
import { User } from './user';
import { Vehicle } from './vehicle';
import { VehicleCheckResult } from './vehicleCheckResult';
import { VehicleCheckStatus } from './vehicleCheckStatus';
import { VehicleType } from './vehicleType';

/** The classes of the records. When stored or received data become records, their classes are found by these names. */
export const recordClasses = {
  AddInfo,
  AdditionalText,
  Address,
  AddressData,
  ChamberData,
  CheckListElement,
  CheckListResult,
  CheckListStatus,
  Collection,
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
  GroupageSet,
  Image,
  ItemManagementTransaction,
  ItemStateSummaryListElement,
  Job,
  JobCollection,
  JobStatus,
  LegitimationNo,
  LoadingUnit,
  LoadingUnitSet,
  Master: MasterUnit,
  MasterUnit,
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
  PaymentSignature,
  PositionInfo,
  Process,
  ProcessCollection,
  Processing,
  ProcessStatus,
  ReasonCode,
  ReceiverRouting,
  Registration,
  RegistrationAddInfo,
  Relation,
  SatisfactionRating,
  Set: GroupageSet,
  StateSummaryListElement,
  StatusVehicleCheck: VehicleCheckStatus,
  Subcontractor,
  TachoArchiveAppointment,
  TachoArchiveAppointmentTimestamps,
  TachoArchiveComment,
  TachoArchiveCommentDocument,
  TachoArchiveDriverEvent,
  TachoArchiveEvent,
  TachoArchiveFault,
  TachoArchiveInstruction,
  TachoArchiveOrganizerTask,
  TachoArchiveSpecialActivity,
  TachoArchiveSpecialActivitySigner,
  TachoArchiveViolation,
  TaskCollection,
  TrackingStatus,
  Transaction,
  TransactionCollection,
  TransactionMatch,
  TransactionStatus,
  Unit,
  UnitCollection,
  UnitPacking,
  UnitStatus,
  User,
  Vehicle,
  VehicleCheckResult,
  VehicleCheckStatus,
  VehicleType,
  /** Not a class, but a group: the status class of each level, and some constants. */
  Status: {
    EDIT_STATE: EditState,
    groupFlagBitmask,
    pro: ProcessStatus,
    tra: TransactionStatus,
    job: JobStatus,
    uni: UnitStatus,
  },
};
