const place = () => ({ activityEntries: [] });

export const employeeActivity = () => ({
  default: place(),
  tour: place(),
  transaction: place(),
  loadingDepot: place(),
  unloadingDepot: place(),
  hubArrival: place(),
  hubDeparture: place(),
  deliveryEmpties: place(),
  crossDocking: place(),
  inventory: place(),
  cargoPacking: place(),
  cargoPackingHub: place(),
  cargoUnpackingHub: place(),
  cargoRegistration: place(),
});
