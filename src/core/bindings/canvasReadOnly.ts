/*
 * Draws the bound picture onto a canvas again for each new value; an empty value leaves it blank.
 */
import { type BindingHandler, unwrap } from 'knockout';
import { ignoreError } from '../ignoreError';
import { clear, drawCentred } from './drawCentred';
import { computedUntilRemoved } from './lifetime';

/** Shows a picture on a canvas, such as a signature. */
export const canvasReadOnly: BindingHandler = {
  init(canvas: HTMLCanvasElement, valueAccessor) {
    const surface = canvas.getContext('2d')!;
    let shown: string | undefined;
    computedUntilRemoved(canvas, () => {
      const uri = unwrap(valueAccessor());
      shown = uri;
      clear(surface);
      // Drawing is asynchronous, so the callback tells a late picture that a newer value has
      // replaced it.
      if (uri) drawCentred(surface, uri, () => shown === uri).catch(ignoreError);
    });
  },
};
