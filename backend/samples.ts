/*
 * Answers requests with small fixed samples, or with samples built from the data of the request.
 * The table `answers` holds both kinds, and `samples` wraps each entry as an operation with the
 * signature that `Services` calls. Nothing here reads or changes the state of the back-end; places
 * and the vehicle number come from the constants in `tours`. Times in the fixed samples are
 * computed once, when the module loads, so they grow older while the process runs.
 */
import { hostAddress, hostGeoFence } from './hostTours';
import type { Operation, ServiceRequest } from './operation';
import { customers, dayTour, depot, type Place } from './tours';

/** A JPEG picture of a grey square. */
const PICTURE =
  '/9j/4AAQSkZJRgABAQAAAQABAAD/4gHYSUNDX1BST0ZJTEUAAQEAAAHIAAAAAAQwAABtbnRyUkdCIFhZWiAH4AABAAEAAAAAAABhY3NwAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAQAA9tYAAQAAAADTLQAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAlkZXNjAAAA8AAAACRyWFlaAAABFAAAABRnWFlaAAABKAAAABRiWFlaAAABPAAAABR3dHB0AAABUAAAABRyVFJDAAABZAAAAChnVFJDAAABZAAAAChiVFJDAAABZAAAAChjcHJ0AAABjAAAADxtbHVjAAAAAAAAAAEAAAAMZW5VUwAAAAgAAAAcAHMAUgBHAEJYWVogAAAAAAAAb6IAADj1AAADkFhZWiAAAAAAAABimQAAt4UAABjaWFlaIAAAAAAAACSgAAAPhAAAts9YWVogAAAAAAAA9tYAAQAAAADTLXBhcmEAAAAAAAQAAAACZmYAAPKnAAANWQAAE9AAAApbAAAAAAAAAABtbHVjAAAAAAAAAAEAAAAMZW5VUwAAACAAAAAcAEcAbwBvAGcAbABlACAASQBuAGMALgAgADIAMAAxADb/2wBDAFA3PEY8MlBGQUZaVVBfeMiCeG5uePWvuZHI////////////////////////////////////////////////////2wBDAVVaWnhpeOuCguv/////////////////////////////////////////////////////////////////////////wAARCAAIAAgDASIAAhEBAxEB/8QAFQABAQAAAAAAAAAAAAAAAAAAAAH/xAAUEAEAAAAAAAAAAAAAAAAAAAAA/8QAFAEBAAAAAAAAAAAAAAAAAAAAAP/EABQRAQAAAAAAAAAAAAAAAAAAAAD/2gAMAwEAAhEDEQA/AKAD/9k=';
const PDF = Buffer.from('%PDF-1.4\ntrailer<</Root<</Type/Catalog>>>>\n%%EOF\n').toString('base64');

/**
 * A negative number gives a time in the future: `daysAgo(-7)` is a week ahead. A day counts as
 * 86,400,000 ms, regardless of clock changes.
 */
const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString();

/**
 * The id also serves as `SeriesId`, so pictures with different ids belong to different series.
 */
const picture = (id: string) => ({
  ImageId: id,
  SeriesId: id,
  DateTime: daysAgo(0),
  Content: PICTURE,
  Description: 'LABEL',
  MarkingList: [{ X: 0, Y: 0, Radius: 1 }],
});

/**
 * Uses the same unit as `latitude` and `longitude` of a `Place`, because `findNearest` subtracts
 * one from the other.
 */
interface Coordinate {
  Latitude: number;
  Longitude: number;
}

/**
 * Compares plain differences of the coordinates, which is enough to rank places but gives no
 * length in metres. On a tie the earlier customer stays: distances of 0.3, 0.1 and 0.1 select the
 * second. The list of customers must not be empty, since `reduce` has no initial value and would
 * throw.
 */
const findNearest = ({ Latitude, Longitude }: Coordinate): Place => {
  const distanceTo = (place: Place) => Math.hypot(place.latitude - Latitude, place.longitude - Longitude);
  return customers.reduce((best, place) => (distanceTo(place) < distanceTo(best) ? place : best));
};

const signers = { Response: { Signers: [{ Name: 'Erika Muster', Type: 'CUSTOMER' }] } };

/**
 * `InstructionHash` names the instruction in `archiveEntry`, whose `CommentHashes` name this
 * comment in turn. Change the hashes C1 and I1 in both places, or the links between the samples
 * break.
 */
const comment = { Hash: 'C1', InstructionHash: 'I1', Text: 'Erledigt', User: 'Dispo', Timestamp: daysAgo(1) };

const archiveEntry = {
  Instructions: [{ Hash: 'I1', Type: 'DRIVER_LETTER', Timestamp: daysAgo(2), CommentHashes: ['C1'] }],
  Violations: [{ Hash: 'V1', Text: 'Pause zu kurz', BeginTime: daysAgo(3), EndTime: daysAgo(3) }],
  OrganizerTasks: [{ Hash: 'O1', Appointments: [{ Id: '17', Appointment: daysAgo(-7) }] }],
  Comments: [comment],
};

/**
 * Serves both the measuring data and the alarms, where a copy gets an `AlarmList`-like addition in
 * `Alarms`, so both answers describe the same sensor.
 */
const sensor = {
  Id: 1,
  No: '1',
  ChamberNo: '1',
  Description: 'Vorne',
  MeasuringType: 'TEMPERATURE',
  ValueType: 'Decimal',
  MeasuringData: [{ Id: 1, DecimalValue: 4.5, Timestamp: daysAgo(0) }],
};

/**
 * An object is the answer itself. A function builds it from the `Reqdata` of the request, to echo
 * a value or to look up a place.
 */
type Answer = object | ((asked: ServiceRequest['parameters']) => object);

/** Answers that do not depend on tours, each with a small sample. */
const answers: Record<string, Answer> = {
  'UnitSearch/json/SearchUnit': {
    Result: {
      ResultCode: 'OK',
      Status: { Status: { StatusAddInfo: { ImageList: [picture('1'), picture('2')] } } },
    },
  },
  'UnitSearch/json/GetImages': { Result: { ResultCode: 'OK', ImageList: [picture('1')] } },
  'CargoCapacityManagement/json/Analyze': ({ Images }) => ({
    Response: {
      Images,
      LoadingMeters: {
        DualLane: { MidLeft: 4.8, MidRight: 3.6, FreeStoringPositionsWhole: 7 },
        Guaranteed: 3.6,
        GuaranteedStoringPositions: 6,
      },
    },
  }),
  'GeoData/json/SetAccessPointGeoPosition': {},
  'GeoData/json/GetAccessPointGeoPosition': {
    Result: { Latitude: depot.latitude, Longitude: depot.longitude },
  },
  'GeoData/json/VehiclesInProximity': {
    Response: { VehiclesInProximity: [{ VehicleNo: dayTour.vehicleNo }] },
  },
  'GeoData/json/GetGeoFencesByVehicleNo': { Result: { GeoFences: customers.map(hostGeoFence) } },
  'GeoData/json/GetGeoFencesByGeoCoordinate': ({ GeoCoordinate }) => ({
    Result: { GeoFences: [hostGeoFence(findNearest(GeoCoordinate))] },
  }),
  'GeoData/json/GeoCodingFindReverse': ({ Coordinate }) => ({
    Response: { Address: hostAddress(findNearest(Coordinate)) },
  }),
  'ItemManagement/json/GetItems': {
    Response: {
      Items: [
        {
          No: 'K7',
          Type: 'KEY',
          Timestamp: daysAgo(1),
          Transactions: [{ Source: { Branch: { No: '12' } }, Destination: { Driver: { No: '1' } } }],
        },
      ],
    },
  },
  'DrivingStyle/json/GetDrivingStyle': ({ Period }) => ({
    Result: { Distance: 1200, Consumption: 330, DriverRank: 3, Grades: { Total: 8.1, Stops: 9 }, Period },
  }),
  'Messenger/json/GetMailingList': { Response: { MailingList: ['Disposition'] } },
  'TaskOrganizer/json/GetDriverLicenseCheckTask': {
    Result: { Severity: 'WARNING', Appointments: [{ Appointment: daysAgo(-14) }] },
  },
  'TaskOrganizer/json/DriverLicenseCheck': ({ NfcTag }) => ({
    Response: { Driver: { No: '1', DriverLicenseNfcSerial: NfcTag.SerialNumber } },
  }),
  'Ddd/json/GetTachoArchivLog': { Response: { ArchiveLogEntries: [archiveEntry] } },
  'Ddd/json/GetComments': { Response: { Comments: [comment] } },
  'Ddd/json/GetCommentsForItem': { Result: { Comments: [comment] } },
  'MeasuringData/json/GetMeasuringData': {
    Result: { Chamber: [{ Id: '1', No: '1', Description: 'Tiefkühl', Sensors: [sensor] }] },
  },
  'MeasuringData/json/GetSensorAlarms': {
    Sensors: [{ ...sensor, Alarms: [{ AlarmId: 1, Timestamp: daysAgo(0) }] }],
  },
  'MeasuringData/json/ReceivedSensorAlarms': {},
  'OrderData/json/GetLastSignerForAddress': signers,
  'OrderManagementProcessing/json/GetLastSignerForAddress': signers,
  'ECMR/json/GetEcmrOfTask': { Result: { ErrorType: 'NO_ERROR', Pdf: PDF } },
};

/**
 * A fixed answer is returned without reading `Reqdata`, so it also serves requests that have none.
 * A function that takes members out of a missing `Reqdata` throws, which `Services` reports as
 * `InternalError`. Fixed answers are the same object for every request, so a caller that changed
 * nested data would alter later answers too.
 */
export const samples: Record<string, Operation> = Object.fromEntries(
  Object.entries(answers).map(([operation, answer]): [string, Operation] => [
    operation,
    ({ parameters }) => (typeof answer === 'function' ? answer(parameters.Reqdata) : answer),
  ]),
);
