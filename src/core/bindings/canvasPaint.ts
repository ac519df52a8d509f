import { type BindingHandler, isObservable, isWriteableObservable, observable, unwrap } from 'knockout';
import { ignoreError } from '../ignoreError';
import { getContentBox, type Point } from './contentBox';
import { clear, drawCentred } from './drawCentred';
import { dispatchInputEvent } from './handlers';
import { computedUntilRemoved, listenUntilRemoved } from './lifetime';
import { joinValidation, showMark } from './validation';

/** A signature has at least this many line segments. */
const LEAST_SEGMENTS = 10;

function usePen(surface: CanvasRenderingContext2D): void {
  const { width } = surface.canvas;
  surface.fillStyle = '#000000';
  surface.lineCap = 'round';
  surface.lineJoin = 'round';
  surface.lineWidth = width < 250 ? 2 : width / 100;
}

const isEmpty = (surface: CanvasRenderingContext2D): boolean =>
  surface.getImageData(0, 0, surface.canvas.width, surface.canvas.height).data.every((part) => part === 0);

interface Pen {
  draw(from: Point, to: Point): void;
  lift(): void;
}

/**
 * Calls the pen for every line that a finger or the mouse draws. A mouse that leaves the canvas continues to draw when
 * it comes back.
 */
function listenToPen(canvas: HTMLCanvasElement, pen: Pen): void {
  let state: 'none' | 'active' | 'outside' = 'none';
  let last: Point;
  const isDisabled = (): boolean => canvas.hasAttribute('disabled');

  const press = (point: Point): void => {
    if (state === 'active') return;
    if (!isDisabled()) {
      state = 'active';
      last = point;
    }
    canvas.focus({ preventScroll: true });
  };

  const move = (point: Point): void => {
    if (state === 'outside') press(point);
    else if (state === 'active' && !isDisabled()) {
      pen.draw(last, point);
      last = point;
    }
  };

  const release = (): void => {
    if (state !== 'active') return;
    state = 'none';
    pen.lift();
  };

  const leave = (): void => {
    if (state !== 'active') return;
    release();
    state = 'outside';
  };

  const toPoint = ({ clientX, clientY }: MouseEvent | Touch): Point => {
    const { left, top, width, height } = getContentBox(canvas);
    return { x: ((clientX - left) * canvas.width) / width, y: ((clientY - top) * canvas.height) / height };
  };
  canvas.addEventListener('mousedown', (event) => press(toPoint(event)));
  canvas.addEventListener('mousemove', (event) => move(toPoint(event)));
  canvas.addEventListener('mouseup', release);
  canvas.addEventListener('mouseout', leave);
  listenUntilRemoved(canvas, window, 'mouseup', () => {
    if (state === 'outside') state = 'none';
  });

  const touchActions = { touchstart: press, touchmove: move, touchend: release, touchcancel: release };
  for (const [type, act] of Object.entries(touchActions)) {
    const listener = (event: TouchEvent): void => {
      if (event.cancelable) event.preventDefault();
      // `targetTouches` does not contain a hand that rests beside the canvas.
      act(toPoint(event.targetTouches[0] ?? event.changedTouches[0]));
    };
    canvas.addEventListener(type as 'touchstart', listener, { passive: false });
  }
}

/**
 * A field for a signature. Its value is an observable with the picture as data URL, or an object with this observable
 * as `value` and the flag `validate`. The observable in the binding `canvasPaintLength` counts the line segments.
 */
export const canvasPaint: BindingHandler = {
  init(canvas: HTMLCanvasElement, valueAccessor, allBindings, _viewModel, context) {
    const surface = canvas.getContext('2d')!;
    const getOptions = () => {
      const given = valueAccessor();
      return isObservable(given) ? { value: given } : given;
    };
    const doesValidate = (): boolean => !!unwrap(getOptions().validate);

    const segments = observable(0);
    const isValid = observable(false);
    computedUntilRemoved(canvas, () => {
      isValid(segments() >= LEAST_SEGMENTS);
      if (doesValidate()) showMark(canvas, isValid.peek() ? 'ok' : 'notOk');
    });
    if (doesValidate()) joinValidation(canvas, context, isValid);

    /** The value that the canvas shows. */
    let shown: unknown;
    const show = async (uri: string): Promise<void> => {
      const isWanted = (): boolean => shown === uri;
      await drawCentred(surface, uri, isWanted);
      if (isWanted() && doesValidate()) segments(isEmpty(surface) ? 0 : LEAST_SEGMENTS);
    };
    computedUntilRemoved(canvas, () => {
      const value = unwrap(getOptions().value);
      if (value === shown) return;
      shown = value;
      clear(surface);
      if (value) show(value).catch(ignoreError);
      else segments(0);
    });

    /** Whether there is a line that the value does not contain yet. */
    let isDrawn = false;
    listenToPen(canvas, {
      draw(from, to) {
        usePen(surface);
        surface.beginPath();
        surface.moveTo(from.x, from.y);
        surface.lineTo(to.x, to.y);
        surface.stroke();
        isDrawn = true;
        segments(segments.peek() + 1);
        const length = allBindings.get('canvasPaintLength');
        length?.(length.peek() + 1);
        dispatchInputEvent(canvas);
      },
      lift() {
        // A tap without a line is no signature.
        if (!isDrawn) return;
        isDrawn = false;
        const { value } = getOptions();
        shown = canvas.toDataURL('image/png');
        if (isWriteableObservable(value)) value(shown);
      },
    });
  },
};
