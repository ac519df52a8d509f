/** The settings for loading units at a checkpoint. A missing value is off or empty. */
export interface LoadingUnitSettings {
  dataRequest?: { filterDataRequest?: { branch?: boolean } };
  filterTruckTypes?: string[];
  loadingUnitManagerList?: { sortFunction?: string };
  requestLoadingUnitStatusHistory?: { loadingUnitTypes: string[]; period: number; statusValues: string[] };
  depotAddressId?: string;
  getLoadingUnitDataForJobTaskId?: boolean;
  registeringNew?: boolean;
  showStatus?: boolean;
  showPosition?: boolean;
  showAction?: boolean;
  showParkingPosition?: boolean;
  timerFormat?: string;
  deleteDataAfterProcess?: string;
}
