/**
 * Expressions that return the hub and its communication object. They can use members of the registration, such as
 * `branch`.
 */
export const hub = () => ({
  hubId: '',
  comObj: "{'branch': branch}",
  hubComObjActive: 'leave',
});
