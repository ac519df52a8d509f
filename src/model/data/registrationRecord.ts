import { observableArray } from 'knockout';
import { JSONProperty } from '../../core/json';
import { ComObject } from './comObject';
import { cloned, copyOf } from './copy';
import { Driver } from './driver';
import { RegistrationAddInfo } from './registrationAddInfo';
import { Subcontractor } from './subcontractor';
import { User } from './user';
import { Vehicle } from './vehicle';

/** The driver, vehicle, tour and branch for which the device works. */
export class Registration {
  /** Row of the database; 0: not stored. */
  dbId = 0;
  deviceId = '';
  tourNo = '';
  lastTourNo = '';
  branch = '';
  /** The driver's input in the registration dialogue, for expressions of the settings that split it into its parts. */
  fromDialogInput = '';
  @JSONProperty(Subcontractor) subcontractor = new Subcontractor();
  @JSONProperty(User) user = new User();
  @JSONProperty(Vehicle) vehicle = new Vehicle();
  lastVehicleNo = '';
  @JSONProperty(Vehicle) trailer = new Vehicle();
  /** The first one is the current trailer. */
  _trailerList = observableArray<Vehicle>();
  @JSONProperty(Driver) driver = new Driver();
  lastDriverNo = '';
  @JSONProperty(Driver) coDriver = new Driver();
  @JSONProperty(RegistrationAddInfo) registrationAddInfo = new RegistrationAddInfo();
  hubId = '';
  label = '';
  orderPlanningSystem = '';
  @JSONProperty(ComObject) comObj = new ComObject();
  @JSONProperty(ComObject) hubComObj = new ComObject();
  @JSONProperty(ComObject) rerouteComObj = new ComObject();
  /**
   * The back-end's external id of the sender. Only set if this registration is the origin of a message or status that
   * the back-end has sent.
   */
  externalNo?: string;

  @JSONProperty([Vehicle])
  get trailerList(): Vehicle[] {
    return this._trailerList();
  }

  set trailerList(trailers: Vehicle[]) {
    this._trailerList(trailers);
  }

  /** Clones the registration, but shares the addressees. */
  clone(): this {
    return copyOf(this, {
      subcontractor: cloned,
      user: cloned,
      vehicle: cloned,
      trailer: cloned,
      trailerList: cloned,
      driver: cloned,
      coDriver: cloned,
      registrationAddInfo: cloned,
    });
  }
}
