export interface CameraOptions {
  /** Takes the place of the camera settings while the preview is shown. */
  config?: object;
  events?: {
    /** The trigger of the camera itself was pressed. */
    takePicture?: () => unknown;
  };
}

export abstract class Camera {
  /** Shows the preview where the element is. For the element that has it already, only the options change. */
  abstract bind(element: Element, options?: CameraOptions): boolean;
}
