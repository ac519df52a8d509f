/** Expressions with the members of the registration. They return the hub and its communication object. */
export const hub = () => ({
  hubId: '',
  comObj: "{'branch': branch}",
  hubComObjActive: 'leave',
});
