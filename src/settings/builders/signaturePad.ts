/** The field for a signature: the number of pixels of the picture, and the size on the page. */
export function signaturePad() {
  return {
    canvasResolution: { width: '240', height: '70' },
    canvasSize: { width: '100%', height: 'auto' },
  };
}
