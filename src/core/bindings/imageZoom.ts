import { type BindingHandler, unwrap } from 'knockout';
import { getContentBox, type Point } from './contentBox';
import { computedUntilRemoved, listenUntilRemoved, onRemoval } from './lifetime';
import { ZoomedView } from './zoomedView';

type Gesture = { start: Point; x: number; y: number } | { distance: number; factor: number };

const getDistance = ([a, b]: readonly Point[]): number => Math.max(1, Math.hypot(a.x - b.x, a.y - b.y));

/** Keeps the browser from handling the event. That is impossible once the page scrolls. */
function keepFromBrowser(event: Event): void {
  if (event.cancelable) event.preventDefault();
}

/**
 * Moves and zooms the view by gestures.
 *
 * @param getView returns the current view, because each new picture gets a new view
 */
function listenToGestures(element: HTMLElement, getView: () => ZoomedView, show: () => void): void {
  let gesture: Gesture | undefined;

  const start = (points: readonly Point[]): void => {
    const { x, y } = getView();
    if (points.length === 1) gesture = { start: points[0], x, y };
    else if (points.length === 2) gesture = { distance: getDistance(points), factor: 1 };
    else gesture = undefined;
  };

  const move = (event: Event, points: readonly Point[]): void => {
    if (!gesture) return;
    const view = getView();
    if ('start' in gesture) {
      const { start, x, y } = gesture;
      view.moveTo(x + (start.x - points[0].x) / view.scale, y + (start.y - points[0].y) / view.scale);
      // As long as the picture is not enlarged, the finger can also scroll the page.
      if (Math.abs(view.scale - 1) > 0.01) keepFromBrowser(event);
    } else {
      keepFromBrowser(event);
      if (points.length < 2) return;
      const [a, b] = points;
      const factor = getDistance(points) / gesture.distance;
      view.zoom(factor / gesture.factor, { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });
      gesture.factor = factor;
    }
    show();
  };

  const end = (event: Event): void => {
    if (gesture) keepFromBrowser(event);
    gesture = undefined;
  };

  const toPoints = (...contacts: readonly (MouseEvent | Touch)[]): Point[] => {
    const { left, top } = getContentBox(element);
    return contacts.map(({ clientX, clientY }) => ({ x: clientX - left, y: clientY - top }));
  };
  element.addEventListener('mousedown', (event) => start(toPoints(event)));
  element.addEventListener('mousemove', (event) => move(event, toPoints(event)));
  element.addEventListener('touchstart', ({ touches }) => start(toPoints(...Array.from(touches))));
  element.addEventListener('touchmove', (event) => move(event, toPoints(...Array.from(event.touches))), {
    passive: false,
  });
  for (const type of ['mouseup', 'mouseleave', 'touchend', 'touchcancel'])
    element.addEventListener(type, end);

  element.addEventListener(
    'wheel',
    (event) => {
      event.preventDefault();
      // Each notch of the wheel is three steps. `wheelDelta` is missing in the types, but every web view has it.
      const steps = (event as WheelEvent & { wheelDelta: number }).wheelDelta / 40;
      getView().zoom(1.1 ** steps, toPoints(event)[0]);
      show();
    },
    { passive: false },
  );
}

/** Shows a picture as wide as the element. Fingers, mouse and wheel zoom and move it. */
export const imageZoom: BindingHandler = {
  init(element: HTMLElement, valueAccessor) {
    const image = new Image();
    // Otherwise, the mouse would drag the picture out of the page.
    image.draggable = false;
    image.style.transformOrigin = 'top left';
    element.style.overflow = 'hidden';
    element.appendChild(image);

    let view = new ZoomedView();
    let frame = 0;
    const show = (): void => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(() => {
        image.style.transform = `scale(${view.scale}) translate(${-view.x}px, ${-view.y}px)`;
      });
    };

    let retry: ReturnType<typeof setTimeout>;
    const layOut = (): void => {
      clearTimeout(retry);
      if (!image.naturalWidth || !document.contains(element)) return;
      const { width } = getContentBox(element);
      if (width <= 0) {
        // The page is not shown yet, so this is tried again later.
        retry = setTimeout(layOut, 1000);
        return;
      }
      const height = (width * image.naturalHeight) / image.naturalWidth;
      element.style.height = `${height}px`;
      image.style.width = `${width}px`;
      image.style.height = `${height}px`;
      view = new ZoomedView(width, height);
      show();
    };
    image.addEventListener('load', layOut);
    listenUntilRemoved(element, window, 'resize', layOut);
    onRemoval(element, () => clearTimeout(retry));

    computedUntilRemoved(element, () => {
      const source = unwrap(valueAccessor());
      image.hidden = !source;
      if (source) image.src = source;
      else image.removeAttribute('src');
    });

    listenToGestures(element, () => view, show);
  },
};
