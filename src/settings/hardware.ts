interface KeyShortcut {
  keyCode: number;
  /** The key works while one of these modules is on top. If the list is empty, the key works everywhere. */
  routes: string[];
  /** JSON: `{"action": "route", "route": …, "params": …}` or `{"action": "footerButton", "position": 1 to 4}`. */
  actionPushed: string;
  actionReleased: string;
}

interface HardwareConfig {
  camera: {
    /** Symbolic names of the hardware keys that take a photo. */
    triggerKeys: string[];
  };
  keyShortcuts: Record<string, KeyShortcut>;
  scanner?: { config?: object };
}

const config: HardwareConfig = {
  camera: { triggerKeys: ['Enter'] },
  keyShortcuts: {},
};

export const hardware = () => ({
  /** The `config` of single devices, by their device description. It replaces the general `config` as a whole. */
  devSpecConfig: {} as Record<string, HardwareConfig>,
  config,
});
