export interface CameraOptions {
  /** The preview fills the whole element, even if parts of the picture are cut off. */
  fill?: boolean;
  /** Values that override the camera settings, unless they are 0, false or missing. */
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
    /** Called when the trigger of the camera itself is pressed. */
    takePicture?: () => unknown;
    /** Called when the preview is shown, or cannot be shown. */
    preview?: (isShown: boolean) => unknown;
  };
}

export abstract class Camera {
  /** Shows the preview over the element. If the preview is there already, only its options change. */
  abstract bind(element: Element, options?: CameraOptions): boolean;
}
