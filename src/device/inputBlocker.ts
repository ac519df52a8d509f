import type { InputBlocker as Contract } from '../contracts/inputBlocker';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { Device } from './device';
import { Reporting, ReportingLevel } from './reporting';

/** The events that are blocked: taps, keys, swipes and scrolling. */
const INPUT_EVENTS = ['touchmove', 'wheel', 'click', 'keydown'];
const LISTENER_OPTIONS = { capture: true, passive: false };
/** Milliseconds after which a touch has arrived even on a slow device. */
const LONGEST_DELAY = 3000;

function createElement(className: string, parent: HTMLElement): HTMLElement {
  const element = document.createElement('div');
  element.className = className;
  parent.appendChild(element);
  return element;
}

/** Blocks all input between `block` and `release`. */
export class BlockerEntry {
  @Inject(() => InputBlocker) private readonly inputBlocker!: InputBlocker;

  /**
   * @param spinner shows that something is being done
   * @param autoRelease ends the blocking with the next input, or when the app comes back to the foreground
   */
  constructor(
    readonly spinner = true,
    readonly autoRelease = false,
  ) {
    Container.fillInjectionsOf(this);
  }

  block(): void {
    this.inputBlocker.add(this);
  }

  release(): void {
    this.inputBlocker.remove(this);
  }
}

/** Swallows all input while work that must not be disturbed is running. */
@Service()
export class InputBlocker implements Contract {
  @Inject(() => Device) private readonly device!: Device;
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  private entries: BlockerEntry[] = [];
  private readonly overlay = createElement('mox-loader-background', document.body);
  private readonly spinner = createElement('mox-loader', this.overlay);
  private readonly clickBlocker = createElement('', document.body);
  private clickBlockerEnd = 0;
  private clickBlockerTimer?: ReturnType<typeof setTimeout>;
  /** The time before which clicks are ignored, by the clock of `Event.timeStamp`. */
  private ignoreClicksBefore = Number.NEGATIVE_INFINITY;

  constructor() {
    Container.fillInjectionsOf(this);
    const cursor = createElement('mox-loader-cursor', this.spinner);
    for (let n = 1; n <= 12; n++) createElement(`mox-loader-cursor${n} mox-loader-cursor-child`, cursor);
    this.overlay.style.display = 'none';
    Object.assign(this.clickBlocker.style, {
      display: 'none',
      position: 'fixed',
      top: '0',
      left: '0',
      width: '100%',
      height: '100%',
      zIndex: '9999999',
    });
    window.addEventListener('click', this.stopLateClick, true);
    this.device.addOnResumeListener(this.onInputEvent, this);
  }

  add(entry: BlockerEntry): void {
    if (this.entries.includes(entry)) return;
    this.entries.push(entry);
    this.refreshResource(true);
  }

  remove(entry: BlockerEntry): void {
    if (!this.entries.includes(entry)) return;
    this.entries = this.entries.filter((held) => held !== entry);
    this.refreshResource(false);
  }

  isInputBlocked(): boolean {
    return this.entries.length > 0;
  }

  onInputEvent(): void {
    const held = this.entries.filter((entry) => !entry.autoRelease);
    if (held.length === this.entries.length) return;
    this.entries = held;
    this.refreshResource(false);
  }

  refreshResource(isAdded: boolean): void {
    const isBlocked = this.isInputBlocked();
    this.overlay.style.display = isBlocked ? '' : 'none';
    // The listeners are removed when they are not needed, because pages scroll less smoothly with them.
    for (const type of INPUT_EVENTS) {
      if (isBlocked) document.body.addEventListener(type, this.onCapturingEvent, LISTENER_OPTIONS);
      else document.body.removeEventListener(type, this.onCapturingEvent, LISTENER_OPTIONS);
    }
    if (!isBlocked) this.device.releaseInputExclusive(this.onInputEvent, this);
    else {
      this.spinner.style.display = this.entries.some((entry) => entry.spinner) ? '' : 'none';
      if (isAdded && this.entries.length === 1) this.device.requestInputExclusive(this.onInputEvent, this);
    }
  }

  /** Ignores clicks for some milliseconds. Changes nothing if clicks are already ignored for longer. */
  blockInput(duration: number): void {
    const end = Date.now() + duration;
    if (this.clickBlockerTimer !== undefined && end <= this.clickBlockerEnd) return;
    clearTimeout(this.clickBlockerTimer);
    this.clickBlockerEnd = end;
    this.clickBlocker.style.display = '';
    this.clickBlockerTimer = setTimeout(this.acceptClicks, duration);
  }

  /** Accepts clicks from now on. Clicks that were made before are ignored, even if they arrive later. */
  readonly acceptClicks = (): void => {
    clearTimeout(this.clickBlockerTimer);
    this.clickBlocker.style.display = 'none';
    this.clickBlockerTimer = undefined;
    this.ignoreClicksBefore = performance.now();
  };

  /** Ignores late clicks: a busy device may deliver a click when the page that it was meant for is closed. */
  private readonly stopLateClick = (event: Event): void => {
    const { timeStamp } = event;
    // Some web views report no time for events, or a wrong one.
    const isKnown = timeStamp > 0 && performance.now() - this.ignoreClicksBefore < LONGEST_DELAY;
    if (!isKnown || timeStamp >= this.ignoreClicksBefore) return;
    event.stopImmediatePropagation();
    event.preventDefault();
  };

  private readonly onCapturingEvent = (event: Event): void => {
    this.onInputEvent();
    if (!this.isInputBlocked()) return;
    event.stopPropagation();
    // Otherwise a key would type into the field below, and a click would follow its link.
    if (event.cancelable) event.preventDefault();
    this.reporting.report(
      ReportingLevel.VERBOSE,
      'application',
      'application/inputBlocker',
      'onCapturingEvent',
      'Stopping propagation of event',
      [['type', event.type]],
    );
  };
}
