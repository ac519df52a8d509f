/** Settings for registering the driver whose card the box reports. */
export const registerDravikDriver = () => ({
  enable: true,
  vehicleCheck: false,
  timeoutForView: 0,
  checkDriverDeviance: false,
});
