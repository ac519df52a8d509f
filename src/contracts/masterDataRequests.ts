import type { DateTime } from '../core/date';

/** The back-end's answer to a request for master data. */
export interface MasterDataAnswer<T = unknown> {
  content?: T | null;
  /** The back-end's time of the answer. The next request asks for everything that has changed since then. */
  requestTime: DateTime;
}

export interface MasterDataParameters extends Record<string, unknown> {
  lastRequestTime?: DateTime;
}

type Request = (parameters?: MasterDataParameters) => Promise<MasterDataAnswer | null>;
type CompleteRequest = (blocking?: boolean) => Promise<MasterDataAnswer | null>;
/** @param blocking whether a screen waits for the answer */
type RequestWithFlag = (
  blocking: boolean,
  parameters?: MasterDataParameters,
) => Promise<MasterDataAnswer | null>;

/** The requests of the model by which master data is renewed. */
export interface MasterDataRequests {
  requestVehicleMasterData: Request;
  requestVehicleTypeMasterData: CompleteRequest;
  requestPackingMasterData(lastRequestTime?: DateTime): Promise<MasterDataAnswer | null>;
  requestStockLocationMasterData: CompleteRequest;
  requestBranchesMasterData: CompleteRequest;
  requestContactsMasterData: Request;
  requestDriverMasterData: RequestWithFlag;
  requestUserMasterData: RequestWithFlag;
  requestSubcontractorMasterData: RequestWithFlag;
  requestRepOrdersMasterData: Request;
  requestReducedRepOrdersMasterData: Request;
  requestDddDriverEventMasterData: RequestWithFlag;
  requestLoadingUnitMasterData: Request;
  requestMiscItemMasterData: Request;
  requestStoragePointsMasterData: Request;
  /** The vehicles near the current position whose positions are at most `maxAge` minutes old. */
  requestVehicleIdsInProximity(
    radius: number,
    maxAge: number,
    group: string,
  ): Promise<{ VehicleNo: string }[]>;
}
