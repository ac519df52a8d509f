import { type BindingHandler, unwrap } from 'knockout';
import { Camera } from '../../contracts/camera';
import { Container } from '../dependencyInjection';
import { onPageEvent, runSoon } from './lifetime';

/** Shows the preview of the camera over the element. */
export const bindCamera: BindingHandler = {
  init(element: Element, valueAccessor) {
    const bind = (): void => {
      Container.get(Camera).bind(element, unwrap(valueAccessor()));
    };
    runSoon(element, bind);
    onPageEvent(element, 'pageactive', bind);
  },
};
