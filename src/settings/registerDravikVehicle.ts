/**
 * Returns a new object whose single switch, `enable`, is on.
 */
export const registerDravikVehicle = () => ({ enable: true });
