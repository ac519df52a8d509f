/** A new screen of the app; times in milliseconds since the page was opened. */
export interface SeenScreen {
  caption: string;
  /** The last touch before it; 0 without one. */
  touched: number;
  painted: number;
  /** It takes touches. */
  usable: number;
}

declare global {
  interface Window {
    seenScreens: SeenScreen[];
  }
}

/** Runs in the page before anything else, and looks at each frame. */
export function watchScreens(): void {
  window.seenScreens = [];
  let touched = 0;
  let last: { element?: Element; screen?: SeenScreen } = {};
  const noteTouch = (event: Event) => {
    touched = event.timeStamp;
  };
  addEventListener('pointerup', noteTouch, true);

  const look = () => {
    requestAnimationFrame(look);
    const element = document.querySelector('.mox-active-page[data-mox-step]');
    if (!element) return;
    if (element !== last.element) {
      const caption = element.querySelector('.mox-header-caption-line')?.textContent?.trim() ?? '';
      const screen = { caption, touched, painted: 0, usable: 0 };
      last = { element, screen };
      // The next task runs when this frame is painted.
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => {
        screen.painted = performance.now();
      };
      port2.postMessage(undefined);
    }
    const { screen } = last;
    if (!screen || screen.usable) return;
    const touchable = document.elementFromPoint(innerWidth / 2, innerHeight / 2);
    if (!touchable?.closest('.mox-active-page')) return;
    screen.usable = performance.now();
    window.seenScreens.push(screen);
  };
  requestAnimationFrame(look);
}
