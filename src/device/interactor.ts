import type { AppPlugin } from '../../platform/plugins';
import type { Interactor as InteractorContract } from '../contracts/interactor';
import { Service } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { wrapPlugin } from './error';

const TIMEOUT = 1000;
/** A point within the touch target in the corner of the page. */
const TOUCH_POINT = { x: 2, y: 2 };
const TARGET_STYLE = 'position: fixed; top: 0px; left: 0px; width: 3px; height: 3px; z-index: 99999999';

/**
 * Runs callbacks while the web view believes that the user touches the page. Otherwise it refuses some actions, such
 * as opening the keyboard for an input that gets the focus.
 */
@Service()
export class Interactor implements InteractorContract {
  private plugin?: AppPlugin;
  private queue: (() => void)[] = [];

  initialize(plugin?: AppPlugin): void {
    this.plugin = wrapPlugin(plugin);
    if (!plugin) return;
    const target = document.createElement('div');
    target.style.cssText = TARGET_STYLE;
    target.addEventListener('touchend', (event) => {
      event.preventDefault();
      event.stopPropagation();
      this.runQueue(this.queue);
    });
    document.body.appendChild(target);
  }

  interact(callback: () => void): void {
    if (!this.plugin) {
      callback();
      return;
    }
    const { queue } = this;
    queue.push(callback);
    const runAnyway = () => this.runQueue(queue);
    setTimeout(runAnyway, TIMEOUT);
    this.plugin.simulateTouch(TOUCH_POINT).catch(runAnyway);
  }

  /**
   * Runs the callbacks of a queue once: after the touch, after its failure or after the timeout, whichever comes first.
   */
  private runQueue(queue: (() => void)[]): void {
    if (queue !== this.queue) return;
    this.queue = [];
    for (const callback of queue) {
      try {
        callback();
      } catch (error) {
        ignoreError(error);
      }
    }
  }
}
