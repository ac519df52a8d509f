/** Drawing area of a signature: the size it is drawn in and the size it is shown at. */
export function signaturePad() {
  return {
    canvasResolution: { width: '240', height: '70' },
    canvasSize: { width: '100%', height: 'auto' },
  };
}
