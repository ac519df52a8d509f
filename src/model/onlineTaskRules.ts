/*
 * Builds the table that tells, for a stored request of a category, which call on the model sends
 * it again. An entry gets the stored parameters in `attempt`, and the promise it returns decides
 * whether the request has succeeded or stays for another try. `isObsolete`, `isSingle` and `limit`
 * then steer which requests are deleted and how long they are repeated. Nothing is sent while the
 * table is built, because the calls that send stand inside functions.
 */
import { moment } from '../core/date';
import { ignoreError } from '../core/ignoreError';
import { isFailedUpload } from './device/uploads';
import type { Model } from './model';
import { OnlineTaskCategory, type OnlineTaskRule } from './onlineTaskCategory';
import { failsForAll } from './sending/requestFailure';

/**
 * Limit for large requests. If the back-end has refused one several times, it is only tried once a day, to spare the
 * back-end. It is never given up.
 */
const pausesWhenRefused: OnlineTaskRule['limit'] = { tries: 4, counts: (error) => !failsForAll(error) };

/** Rule for requests about a driver. They are deleted when the driver is no longer registered. */
const ofDriver = (
  { tachoArchive }: Model,
  operation:
    | 'fetchDriverLicenseTask'
    | 'fetchTachoArchiveLog'
    | 'fetchTachoArchiveComments'
    | 'fetchTachoArchiveItemComments',
): OnlineTaskRule => ({
  // `tachoArchive` is read from the model as soon as the table is built, unlike the other modules
  // here, which are looked up at each attempt. It must therefore exist on the model by then, and
  // replacing it later has no effect on these rules.
  attempt: (request) => tachoArchive[operation](request),
  isObsolete: ({ no }) => !tachoArchive.isDriver(no),
});

/**
 * How requests of each category are repeated. Each category that is used needs an entry here: without one, its requests
 * are deleted.
 */
export const onlineTaskRules = (model: Model): { [Category in OnlineTaskCategory]?: OnlineTaskRule } => ({
  [OnlineTaskCategory.CATEGORY_MESSAGES]: {
    // The messages are shown only after the fetch has resolved. If it rejects, nothing is shown
    // and the attempt fails as a whole.
    attempt: async () =>
      model.messenger.showMessages(
        await model.messenger.fetchMessages(false, [], true),
        'messengerUpdateResult',
      ),
  },
  [OnlineTaskCategory.CATEGORY_GROUPAGE]: {
    attempt: () => model.requestGroupageServerDataUpdate(false, true),
  },
  [OnlineTaskCategory.CATEGORY_REAL_TOURS]: { attempt: () => model.trainingMode.fetchRealTours() },
  [OnlineTaskCategory.CATEGORY_GEOTRACK]: { attempt: () => model.transmitGeoTrack() },
  [OnlineTaskCategory.CATEGORY_DEVICEINFO]: {
    // Earlier versions of the app stored `appVersion` under another name.
    attempt: ({ qoreApkVersion, ...info }) =>
      model.webService.setQoreDeviceInfo({ ...info, appVersion: info.appVersion || qoreApkVersion }),
  },
  [OnlineTaskCategory.CATEGORY_SAVEFILE]: {
    // Each request carries its own file, so a later upload must not delete the earlier ones. With
    // 5 tries, five failures that `isFailedUpload` accepts are allowed, and the sixth gives the
    // file up.
    attempt: (file) => model.uploads.uploadFile(file),
    isSingle: true,
    limit: {
      tries: 5,
      counts: isFailedUpload,
      onGivenUp: ({ path, remove }) => {
        // Nobody waits for this deletion, so its error is caught here. A file without `remove` is
        // not deleted when its upload is given up.
        if (remove) model.file.deleteFile(path).catch(ignoreError);
      },
    },
  },
  [OnlineTaskCategory.CATEGORY_REPORTS]: {
    // A request covers only the time from `startTime` to `endTime`, so its success says nothing
    // about the periods of earlier requests.
    attempt: ({ startTime, endTime }) => model.uploads.uploadLog(startTime, endTime),
    isSingle: true,
    limit: pausesWhenRefused,
  },
  [OnlineTaskCategory.CATEGORY_FAILEDWEBSERVICE]: {
    attempt: ({ serviceName, methodName, requestParams }) =>
      model.webService.saveFailedWebserviceCall(serviceName, methodName, requestParams),
    isSingle: true,
    limit: pausesWhenRefused,
  },
  [OnlineTaskCategory.CATEGORY_SETTINGSREQ]: {
    attempt: ({ softwareVersion }) => model.mdSettings.requestSettings(softwareVersion),
    isSingle: true,
  },
  [OnlineTaskCategory.CATEGORY_CONFIGACTIVATED]: {
    attempt: ({ deviceId, timestamp, softwareVersion, configVersion }) =>
      model.webService.setMdtConfigPackageActivated(
        deviceId,
        moment(timestamp),
        softwareVersion,
        configVersion,
      ),
  },
  [OnlineTaskCategory.CATEGORY_TRANSLATIONUPD]: {
    attempt: () => model.languageModule.reloadLanguagesSync(),
  },
  [OnlineTaskCategory.CATEGORY_DEVICESTATS]: { attempt: () => model.deviceInfo.uploadStatistics() },
  [OnlineTaskCategory.CATEGORY_DATALOCK]: {
    attempt: ({ uniqueDeviceId, deviceId, lock }) =>
      model.webService.sendDataLock(uniqueDeviceId, deviceId, lock),
    // Without both ids, or in an app of type VEHICLECHECK, the lock is not sent at all: the
    // request is deleted.
    isObsolete: ({ uniqueDeviceId, deviceId }) =>
      !uniqueDeviceId || !deviceId || model.app.type === 'VEHICLECHECK',
  },
  [OnlineTaskCategory.CATEGORY_LOCKED_VERSIONS]: {
    attempt: () => model.standalone.fetchLockedVersions(),
  },
  [OnlineTaskCategory.CATEGORY_DRIVER_LICENSE]: ofDriver(model, 'fetchDriverLicenseTask'),
  [OnlineTaskCategory.CATEGORY_TACHO_ARCHIVE_LOG]: ofDriver(model, 'fetchTachoArchiveLog'),
  [OnlineTaskCategory.CATEGORY_TACHO_ARCHIVE_COMMENT]: ofDriver(model, 'fetchTachoArchiveComments'),
  [OnlineTaskCategory.CATEGORY_TACHO_ARCHIVE_ITEM_COMMENT]: ofDriver(model, 'fetchTachoArchiveItemComments'),
  [OnlineTaskCategory.CATEGORY_DEPOT_GEOFENCE]: {
    attempt: (request) => model.placeGeofences.fetchPlaces('depot', request),
  },
  [OnlineTaskCategory.CATEGORY_VEHICLE_GEOFENCE]: {
    attempt: (request) => model.placeGeofences.fetchPlaces('vehicle', request),
  },
  [OnlineTaskCategory.CATEGORY_ETA_UPDATE]: { attempt: () => model.reminders.fetchEstimates() },
  [OnlineTaskCategory.CATEGORY_ADDRESSES]: {
    attempt: (request) => model.masterDataRecords.fetchAddresses(request),
  },
  [OnlineTaskCategory.CATEGORY_CUSTOMERS]: {
    attempt: (request) => model.masterDataRecords.fetchCustomers(request),
  },
  [OnlineTaskCategory.CATEGORY_ANONYMOUS]: {
    attempt: (request) => model.masterDataRecords.fetchAnonymous(request),
  },
});
