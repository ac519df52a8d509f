interface KeyShortcut {
  keyCode: number;
  /** The modules on top of which the key works; without any it works everywhere. */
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
  /** Device description → the whole `config` of that device. It takes the place of `config`, nothing is merged. */
  devSpecConfig: {} as Record<string, HardwareConfig>,
  config,
});
