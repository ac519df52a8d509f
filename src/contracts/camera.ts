export interface CameraOptions {
  /** The preview fills its place, whatever that cuts off. */
  fill?: boolean;
  /** Takes the place of the camera settings; what is 0, false or missing does not. */
  config?: {
    maxWidth?: number;
    maxHeight?: number;
    /** In percent. */
    quality?: number;
    docScanner?: boolean;
    /** Uses the thermal camera. */
    flir?: boolean;
  };
  events?: {
    /** The trigger of the camera itself was pressed. */
    takePicture?: () => unknown;
    /** The preview is there, or cannot be shown. */
    preview?: (isShown: boolean) => unknown;
  };
}

export abstract class Camera {
  /** Shows the preview where the element is. For the element that has it already, only the options change. */
  abstract bind(element: Element, options?: CameraOptions): boolean;
}
