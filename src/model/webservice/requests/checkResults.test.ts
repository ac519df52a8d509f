/*
 * Pins down the request bodies for checks of vehicles and of devices. Small factories build checks
 * from the app's data classes, the web service generates the body, and asSent prepares it for the
 * comparison. The first test compares a complete body, so an additional member makes it fail as
 * well. The other two compare selected members and therefore test separately that certain members
 * are absent.
 */
import { observable } from 'knockout';
import { expect, test } from 'vitest';
import { moment } from '../../../core/date';
import { Address } from '../../data/address';
import { CheckListElement } from '../../data/checkListElement';
import { CheckListResult } from '../../data/checkListResult';
import { GeoCoord, GeoQuality } from '../../data/geoQuality';
import { Image } from '../../data/image';
import { LoadingUnit } from '../../data/loadingUnit';
import { Registration } from '../../data/registrationRecord';
import { Vehicle } from '../../data/vehicle';
import { VehicleCheckResult } from '../../data/vehicleCheckResult';
import { VehicleCheckStatus } from '../../data/vehicleCheckStatus';
import { asSent, createWebService, make } from '../testing/requestTools';

/**
 * In UTC and with milliseconds, exactly as toISOString writes it, so the same text serves as input
 * and as expected value.
 */
const TIME = '2024-05-17T08:30:00.000Z';
const webService = createWebService();

/**
 * Shared by all tests, which must not change it. The truck has the number 12, the trailer 13, and
 * the device 4711.
 */
const registration = make(Registration, {
  deviceId: '4711',
  vehicle: make(Vehicle, { vehicleNo: '12', vehicleRegNo: 'UL-M 12' }),
  trailer: make(Vehicle, { vehicleNo: '13' }),
});
registration.driver.driverNo = 'D1';

/**
 * The data classes keep this status in a Knockout observable. Without an argument it contains
 * undefined, which stands for a reason without damage.
 */
const damage = (status?: string) => observable(status);

const statusOf = (value: string, members: Partial<VehicleCheckStatus> = {}) =>
  Object.assign(new VehicleCheckStatus(moment(TIME), value), members);

/**
 * Creates a check with one "OK" status for each name. The order of the names is the order in
 * vehicleTypeList, on which the first test relies. The two values differ so that a mix-up of truck
 * and trailer would show in OperationalSafety.
 */
function checkOf(...names: string[]): VehicleCheckResult {
  const check = make(VehicleCheckResult, { datetime: moment(TIME), value: 'SAFE', trailerValue: 'UNSAFE' });
  for (const name of names) check.createNewVehicleType(name).status.push(statusOf('OK'));
  return check;
}

test('a vehicle check is sent with all its defects, photos and signatures', () => {
  // The second co-signer has no name and is missing from the expected list, although there is a
  // signature. The empty remark, by contrast, is expected in the body.
  const check = Object.assign(checkOf('truck', 'trailer', 'loadingUnit'), {
    checkType: 'DEPARTURE_CHECK',
    version: 'V1',
    remark: '',
    signerName: 'Ada',
    signerType: 'DRIVER',
    signatureData: 'data:image/png;base64,U0lHTg==',
    coSignerList: [
      { signerName: 'Bob', signerType: 'EMPLOYEE', signatureData: 'data:image/jpeg;base64,Qk9C' },
      { signerName: '', signerType: 'EMPLOYEE', signatureData: 'data:image/png;base64,Tk9ORQ==' },
    ],
    geoPos: {
      coord: make(GeoCoord, { latitude: 48.4, longitude: 10, datetimeScalar: moment(TIME).unix(), speed: 0 }),
      quality: make(GeoQuality, { typeOfFix: 1, nrOfSatellites: 0 }),
    },
  });
  // The data URL is expected in two parts: its media type becomes the FileType "PNG", and the text
  // after the comma becomes the Content.
  const photo = make(Image, {
    ...{ id: 'I1', seriesId: 'S1', datetime: moment(TIME), content: 'data:image/png;base64,UEhPVE8=' },
  });
  // Skips the trailer, which keeps the status from checkOf.
  const [truck, , loadingUnit] = check.vehicleTypeList();
  truck.mileage = 250000;
  // Hours as a decimal number, expected as the ISO duration "PT2H30M".
  truck.operatingHours = 2.5;
  // Replaces the "OK" status of the truck. The two entries cover both places of a damage status:
  // TYRE has reasons, so the status is expected at the reason CUT and not at the entry, while LAMP
  // has none and carries it itself. FLAT has an undefined status and is expected with its code
  // alone.
  truck.status([
    statusOf('TYRE', {
      text: 'Tyres',
      remark: 'Worn',
      image: [photo],
      damageStatus: damage('ADDED'),
      reasonCode: [
        { code: 'CUT', text: 'Cut', damageStatus: damage('ADDED'), damageClassificationFlags: ['A'] },
        { code: 'FLAT', damageStatus: damage() },
      ],
    }),
    statusOf('LAMP', { damageStatus: damage('REPAIRED') }),
  ]);
  // The equipmentId is expected as No and the truckType as Type.
  loadingUnit.loadingUnit = make(LoadingUnit, { equipmentId: 'WB7', truckType: 'SWAP_BODY' });
  const contact = make(Address, { name1: 'Office', email: 'office@example.com' });

  // Passes the check itself, where the next test passes an array. Both forms are accepted.
  const body = webService._genSetVehicleCheckResultData(check, registration, [contact], true, false);
  // The untouched status from checkOf, as expected for the trailer and the loading unit.
  const inOrder = { Value: 'OK', DateTime: TIME };
  // The signer was given the type "DRIVER" but is expected as "EMPLOYEE". The loading unit shares
  // the value "SAFE" of the check, and only the trailer has the trailerValue "UNSAFE".
  expect(asSent(body)).toEqual({
    Reqdata: {
      SuppressAutomaticVehicleCombination: false,
      VehicleCheckList: {
        VehicleCheckResultElement: [
          {
            CheckType: 'DEPARTURE_CHECK',
            Version: 'V1',
            Value: 'SAFE',
            DateTime: TIME,
            AddInfo: {
              Origin: { DeviceId: '4711', VehicleId: '12', DriverId: 'D1', System: 'QORE' },
              Geoposition: {
                DateTime: TIME,
                Quality: 'GPS',
                Latitude: 48.4,
                Longitude: 10,
                Satellites: 0,
                Speed: 0,
              },
              Remark: '',
              Signer: { Name: 'Ada', Type: 'EMPLOYEE', Signature: { Type: 'PNG', Data: 'U0lHTg==' } },
              CoSignerList: [{ Name: 'Bob', Type: 'EMPLOYEE', Signature: { Type: 'JPG', Data: 'Qk9C' } }],
              VehicleList: [
                {
                  Mileage: 250000,
                  OperatingHours: 'PT2H30M',
                  Type: 'LKW',
                  No: '12',
                  RegistrationNo: 'UL-M 12',
                  OperationalSafety: 'SAFE',
                  StatusList: [
                    {
                      Value: 'TYRE',
                      Text: 'Tyres',
                      DateTime: TIME,
                      AddInfo: {
                        Remark: 'Worn',
                        ReasonCodeList: [
                          {
                            DamageStatus: 'ADDED',
                            DamageClassificationFlags: ['A'],
                            Code: 'CUT',
                            Text: 'Cut',
                          },
                          { Code: 'FLAT' },
                        ],
                        ImageList: [
                          {
                            ImageId: 'I1',
                            SeriesId: 'S1',
                            DateTime: TIME,
                            ContentType: 'DAMAGE',
                            FileType: 'PNG',
                            Content: 'UEhPVE8=',
                          },
                        ],
                      },
                    },
                    {
                      DamageStatus: 'REPAIRED',
                      DamageClassificationFlags: [],
                      Value: 'LAMP',
                      DateTime: TIME,
                    },
                  ],
                },
                { Type: 'TRAILER', No: '13', OperationalSafety: 'UNSAFE', StatusList: [inOrder] },
              ],
              LoadingUnitList: [
                { No: 'WB7', Type: 'SWAP_BODY', OperationalSafety: 'SAFE', StatusList: [inOrder] },
              ],
            },
            Contacts: [
              {
                ...{ Id: '', Name1: 'Office', Name2: '', Name3: '', Street: '', StreetNumber: '', City: '' },
                ...{ Domicile: '', District: '', Province: '', Postcode: '', Country: '', Infotext: '' },
                ...{ PhoneNo: '', FaxNo: '', MobileNo: '', Email: 'office@example.com', ContactName: '' },
                ...{ Matchcode: '', Type: '' },
              },
            ],
          },
        ],
      },
    },
  });
});

test('a check of unregistered vehicles is sent with these, and with the registration of the device', () => {
  // Uses the same three types as the first test, but the flag makes the check's own vehicle count
  // instead of the registered ones.
  const check = Object.assign(checkOf('truck', 'trailer', 'loadingUnit'), {
    useForUnregisteredVehicle: true,
    unregisteredVehicle: make(Vehicle, { vehicleRegNo: 'M-X 1' }),
  });
  // This list takes the place of the loading unit from checkOf: toMatchObject compares the length
  // of arrays, so exactly one entry with the number C1 is expected.
  check.loadingUnitList([{ no: 'C1', type: '', subType: 'S', status: [statusOf('OK')] }]);
  const { Reqdata } = asSent(webService._genSetVehicleCheckResultData([check], registration));
  // Contacts and flags were not passed, so their members have to be absent and not merely empty.
  expect(Reqdata).not.toHaveProperty('SuppressAutomaticVehicleCombination');
  const [sent] = Reqdata.VehicleCheckList.VehicleCheckResultElement;
  expect(sent).not.toHaveProperty('Contacts');
  // Counters that nobody has entered are expected as 0 for unregistered vehicles. In the first
  // test the registered trailer has no such members at all.
  const unknown = { Mileage: 0, TotalFuelUsed: 0, TotalGasUsed: 0 };
  // Origin still names the registered truck 12, whereas the numbers in VehicleList are empty. The
  // trailer does not fall back to its registered number 13 either.
  expect(sent.AddInfo).toMatchObject({
    Origin: { VehicleId: '12' },
    Signer: { Type: 'EMPLOYEE' },
    VehicleList: [
      { ...unknown, No: '', RegistrationNo: 'M-X 1' },
      { ...unknown, No: '' },
    ],
    LoadingUnitList: [{ No: 'C1', SubType: 'S', OperationalSafety: 'SAFE', StatusList: [{ Value: 'OK' }] }],
  });
  // Unlike the counters, unknown operating hours are left out. This needs a test of its own
  // because toMatchObject ignores additional members.
  expect(sent.AddInfo.VehicleList[0]).not.toHaveProperty('OperatingHours');
});

test('a check of the device is sent with the registration under which it was made', () => {
  // Builds a check with a single damaged element. Null as registration means that the check has
  // none of its own.
  const deviceCheck = (own: Registration | null) => {
    const check = make(CheckListResult, { datetime: moment(TIME), registration: own, checkType: 'DEVICE' });
    const element = new CheckListElement('truck');
    const reasonCode = [{ code: 'CRACK', damageStatus: damage('ADDED') }];
    element.status.push(Object.assign(check.getNewStatus(), { value: 'SCREEN', reasonCode }));
    check.elementList.push(element);
    return check;
  };
  const other = make(Registration, { deviceId: '4712' });
  // The order matters: a check without a registration comes both before and after the one that has
  // its own.
  const { Reqdata } = asSent(
    webService._genSetItemCheckResultData(
      [deviceCheck(null), deviceCheck(other), deviceCheck(null)],
      registration,
    ),
  );
  // The device's number is expected twice, as the origin and as the number of the checked item.
  const item = (No: string) => ({
    CheckType: 'DEVICE',
    AddInfo: {
      Origin: { DeviceId: No },
      ItemList: [{ No, StatusList: [{ Value: 'SCREEN', AddInfo: { ReasonCodeList: [{ Code: 'CRACK' }] } }] }],
    },
  });
  // The first check uses the registration that was passed, 4711. The third has none either, but is
  // expected with 4712, the registration of the check before it.
  expect(Reqdata.ItemCheckList).toMatchObject([item('4711'), item('4712'), item('4712')]);
  // The reason was created with the damage status "ADDED", which must not be sent for devices.
  // Searching the whole text finds the member at any depth.
  expect(JSON.stringify(Reqdata)).not.toContain('DamageStatus');
});
