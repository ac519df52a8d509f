/** The order of the stops. */
export const stopOrder = () => ({
  enabled: true,
  sortLevel: 'tra',
  searchCriteriaLevel: 'tra',
  searchFunction: '',
  searchCriteria: 'positionNo',
  sortSubLevel: false,
  ascending: true,
  proSortCriteria: '',
});

/** The order of an edit list, which can also have finished entries at its end. */
export const editListOrder = () => ({
  ...stopOrder(),
  enabled: false,
  sortSubLevel: true,
  sortJobByOrderState: false,
  sortUnitByOrderState: false,
});
