/*
 * Turns battery states into observables and derives the texts for pages from them. The initial
 * state and later changes both pass through `onBatteryStateChanged`, which updates the observables
 * named in `facts`; the computed texts follow from those.
 */
import { pureComputed } from 'knockout';
import type { BatteryState } from '../../platform/plugins';
import { Container, Inject } from '../core/dependencyInjection';
import { Battery } from '../device/battery';
import { type ObservablesOf, updateObservables } from './base/observables';
import type { Subscriber } from './base/subscriptions';

const facts = {
  isPresent: (state: BatteryState) => state.present,
  /** The charge in percent. */
  percentageValue: (state: BatteryState) => state.level,
  stateValue: (state: BatteryState) => state.status,
  pluggedValue: (state: BatteryState) => state.plugged,
  healthValue: (state: BatteryState) => state.health,
  temperatureValue: (state: BatteryState) => state.temperature,
  voltageValue: (state: BatteryState) => state.voltage,
};

const stateTexts: Partial<Record<string, string>> = {
  charging: 'charging',
  discharging: 'discharging',
  'not-charging': 'not_charging',
  full: 'full',
};
const chargers = ['ac', 'usb', 'wireless'];

/**
 * Only healths whose text differs are listed; others, such as `good`, are shown unchanged.
 */
const healthTexts: Partial<Record<string, string>> = {
  'over-voltage': 'overvoltage',
  'unspecified-failure': 'failure',
};

export interface BatteryVm extends ObservablesOf<typeof facts> {}

export class BatteryVm {
  @Inject(() => Battery) private readonly battery!: Battery;

  /**
   * Both limits of `full` are inclusive: 50 is `full`, 49 and 21 are `half`, 20 is `empty`. Values
   * above 100 also end up as `empty`.
   */
  readonly level = pureComputed(() => {
    const percentage = this.percentageValue();
    if (percentage >= 50 && percentage <= 100) return 'full';
    return percentage > 20 && percentage < 50 ? 'half' : 'empty';
  });
  readonly percentageText = pureComputed(() => String(this.percentageValue()));
  /**
   * The charger becomes a prefix only while charging: `usb` gives `usb_charging`, but an unlisted
   * charger gives plain `charging`. A state without a text gives `unknown`.
   */
  readonly stateText = pureComputed(() => {
    const [state, plugged] = [this.stateValue(), this.pluggedValue()];
    return state === 'charging' && chargers.includes(plugged)
      ? `${plugged}_charging`
      : (stateTexts[state] ?? 'unknown');
  });
  readonly healthText = pureComputed(() => healthTexts[this.healthValue()] ?? this.healthValue());
  readonly temperatureText = pureComputed(() => this.textOf(this.temperatureValue()));
  readonly voltageText = pureComputed(() => this.textOf(this.voltageValue()));

  constructor({ subscriptions }: Subscriber) {
    // Has to come first, because the next lines use the injected `battery`.
    Container.fillInjectionsOf(this);
    this.onBatteryStateChanged(this.battery.getState());
    // The subscription goes into the subscriber's list, so its owner can end it.
    subscriptions.push(this.battery.onStateChanged((state) => this.onBatteryStateChanged(state)));
  }

  onBatteryStateChanged(state: BatteryState): void {
    updateObservables(this, facts, state);
  }

  /**
   * Without a battery the text is empty, whatever the value.
   */
  private textOf(value: number): string {
    return this.isPresent() ? String(value) : '';
  }
}
