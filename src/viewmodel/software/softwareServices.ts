import { BackupManager } from '../../application/backup';
import { Channel } from '../../application/controlChannelLogic';
import { AppInfo } from '../../core/appInfo';
import type { DelegatedNames } from '../../core/delegateMembers';
import { Inject } from '../../core/dependencyInjection';
import { ErrorHandler } from '../../core/errorHandler';
import { Device } from '../../device/device';
import { File } from '../../device/file';
import { LocationManager } from '../../device/locationManager';
import { Mdm } from '../../device/mdm';
import { Navigation } from '../../device/navigation';
import { Reporting } from '../../device/reporting';
import { Scanner } from '../../device/scanner';
import { MdAddress } from '../../masterData/mdAddress';
import { MdAnonymous } from '../../masterData/mdAnonymous';
import { MdBranches } from '../../masterData/mdBranches';
import { MdContacts } from '../../masterData/mdContacts';
import { MdCustomer } from '../../masterData/mdCustomer';
import { MdDddDriverEvent } from '../../masterData/mdDddDriverEvent';
import { MdDriver } from '../../masterData/mdDriver';
import { MdLoadingUnit } from '../../masterData/mdLoadingUnit';
import { MdMiscItem } from '../../masterData/mdMiscItem';
import { MdPacking } from '../../masterData/mdPacking';
import { MdReducedRepOrders } from '../../masterData/mdReducedRepOrders';
import { MdRepOrders } from '../../masterData/mdRepOrders';
import { MdSettings } from '../../masterData/mdSettings';
import { MdStockLocation } from '../../masterData/mdStockLocation';
import { MdStorage } from '../../masterData/mdStorage';
import { MdStoragePoints } from '../../masterData/mdStoragePoints';
import { MdSubcontractor } from '../../masterData/mdSubcontractor';
import { MdUser } from '../../masterData/mdUser';
import { MdVehicle } from '../../masterData/mdVehicle';
import { MdVehicleType } from '../../masterData/mdVehicleType';
import { LanguageModule } from '../../model/appearance/languageModule';
import { Model } from '../../model/model';
import { Registration } from '../../model/registration/registration';

/** The services that `SoftwareVm` uses. */
export class SoftwareServices {
  @Inject(() => AppInfo) readonly app!: AppInfo;
  @Inject(() => BackupManager) readonly backup!: BackupManager;
  @Inject(() => Channel) readonly controlChannelLogic!: Channel;
  @Inject(() => Device) readonly device!: Device;
  @Inject(() => ErrorHandler) readonly errorHandler!: ErrorHandler;
  @Inject(() => File) readonly file!: File;
  @Inject(() => LanguageModule) readonly languageModule!: LanguageModule;
  @Inject(() => LocationManager) readonly locationManager!: LocationManager;
  @Inject(() => MdAddress) readonly mdAddress!: MdAddress;
  @Inject(() => MdAnonymous) readonly mdAnonymous!: MdAnonymous;
  @Inject(() => MdBranches) readonly mdBranches!: MdBranches;
  @Inject(() => MdContacts) readonly mdContacts!: MdContacts;
  @Inject(() => MdCustomer) readonly mdCustomer!: MdCustomer;
  @Inject(() => MdDddDriverEvent) readonly mdDddDriverEvent!: MdDddDriverEvent;
  @Inject(() => MdDriver) readonly mdDriver!: MdDriver;
  @Inject(() => MdLoadingUnit) readonly mdLoadingUnit!: MdLoadingUnit;
  @Inject(() => MdMiscItem) readonly mdMiscItem!: MdMiscItem;
  @Inject(() => MdPacking) readonly mdPacking!: MdPacking;
  @Inject(() => MdReducedRepOrders) readonly mdReducedRepOrders!: MdReducedRepOrders;
  @Inject(() => MdRepOrders) readonly mdRepOrders!: MdRepOrders;
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => MdStockLocation) readonly mdStockLocation!: MdStockLocation;
  @Inject(() => MdStorage) readonly mdStorage!: MdStorage;
  @Inject(() => MdStoragePoints) readonly mdStoragePoints!: MdStoragePoints;
  @Inject(() => MdSubcontractor) readonly mdSubcontractor!: MdSubcontractor;
  @Inject(() => MdUser) readonly mdUser!: MdUser;
  @Inject(() => MdVehicle) readonly mdVehicle!: MdVehicle;
  @Inject(() => MdVehicleType) readonly mdVehicleType!: MdVehicleType;
  @Inject(() => Mdm) readonly mdm!: Mdm;
  @Inject(() => Model) readonly model!: Model;
  @Inject(() => Navigation) readonly navigation!: Navigation;
  @Inject(() => Registration) readonly registration!: Registration;
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => Scanner) readonly scanner!: Scanner;
}

/** Members of these services that `SoftwareVm` also offers, some of them under another name. */
export const delegatedMembers = {
  model: [
    'requestSetDeviceInfo',
    'requestInitialSmartData',
    'setQoreDeviceConfigGroup',
    'setDeviceReassignmentStatus',
    'triggerTransmission',
    'getLockedVersions',
    'requestLockedVersionsUpdate',
    'copyReportDB',
    'copyApplicationDB',
    'deleteOldApplicationDBs',
    'queryDatabase',
    'requestStandaloneStagingInfoByToken',
    'requestStandaloneStagingInfoByPin',
    'requestStandaloneInitialData',
    'initializeStandalone',
    'startStandaloneUpdate',
    'startReassignDeviceRemindTimer',
    'stopReassignDeviceRemindTimer',
  ],
  mdBranches: [{ requestBranches: 'checkForUpdate' }],
  mdContacts: [{ requestContacts: 'checkForUpdate' }],
  mdVehicleType: [{ requestVehicleTypeMasterData: 'checkForUpdate' }],
  mdStockLocation: [{ requestStockLocationMasterData: 'checkForUpdate' }],
  mdDriver: [{ requestDriverMasterData: 'checkForUpdate' }],
  mdSubcontractor: [{ requestSubcontractorMasterData: 'checkForUpdate' }],
  mdUser: [{ requestUserMasterData: 'checkForUpdate' }],
  mdDddDriverEvent: [{ requestDddDriverEventMasterData: 'checkForUpdate' }],
  mdLoadingUnit: [{ requestLoadingUnitMasterData: 'checkForUpdate' }],
  mdAnonymous: [{ requestAnonymousMasterData: 'checkForUpdate' }],
  mdAddress: [{ requestAddressData: 'checkForUpdate' }],
  mdStoragePoints: [{ requestStoragePointsMasterData: 'checkForUpdate' }],
  mdSettings: [{ requestCheckSettings: 'checkForUpdate' }],
  mdMiscItem: ['getMasterMiscItemSet'],
  languageModule: [{ reloadTranslations: 'reloadLanguages' }],
} as const satisfies DelegatedNames<SoftwareServices>;
