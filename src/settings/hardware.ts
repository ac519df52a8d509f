export const hardware = {
  /** Device description → the whole `config` of that device. It takes the place of `config`, nothing is merged. */
  devSpecConfig: {},
  config: {
    camera: {
      /** Symbolic names of the hardware keys that take a photo. */
      triggerKeys: ['Enter'],
    },
    keyShortcuts: {},
  },
};
