/** Expressions over the registration that give the hub and the addressee of its data. */
export const hub = () => ({
  hubId: '',
  comObj: "{'branch': branch}",
  hubComObjActive: 'leave',
});
