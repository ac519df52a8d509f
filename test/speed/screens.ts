/** A screen that the app has shown. Its times are in milliseconds since the page was opened. */
export interface SeenScreen {
  caption: string;
  /** The time of the last touch before the screen; 0 if there was none. */
  touched: number;
  painted: number;
  /** The time from which on the screen reacts to touches. */
  usable: number;
}

declare global {
  interface Window {
    seenScreens: SeenScreen[];
  }
}

/** Notes each new screen of the app. Runs in the page before its scripts, and hardly slows it down. */
export function watchScreens(): void {
  window.seenScreens = [];
  let touched = 0;
  let shown: Element | null = null;
  const noteTouch = (event: Event) => {
    touched = event.timeStamp;
  };
  addEventListener('pointerup', noteTouch, true);

  const waitForUse = (screen: SeenScreen) => {
    const element = document.elementFromPoint(innerWidth / 2, innerHeight / 2);
    if (!element?.closest('.mox-active-page')) return requestAnimationFrame(() => waitForUse(screen));
    screen.usable = performance.now();
    return window.seenScreens.push(screen);
  };

  const noteScreen = () => {
    const element = document.querySelector('.mox-active-page[data-mox-step]');
    if (!element || element === shown) return;
    shown = element;
    const screen = { caption: '', touched, painted: 0, usable: 0 };
    requestAnimationFrame(() => {
      screen.caption = element.querySelector('.mox-header-caption-line')?.textContent?.trim() ?? '';
      // The next task runs after this frame was painted.
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => {
        screen.painted = performance.now();
        window.reportPainted?.();
        waitForUse(screen);
      };
      port2.postMessage(undefined);
    });
  };
  new MutationObserver(noteScreen).observe(document, {
    subtree: true,
    childList: true,
    attributeFilter: ['class'],
  });
}
