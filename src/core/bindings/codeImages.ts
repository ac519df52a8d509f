import { toDataURL } from 'qrcode';

/** Replaces what an element holds by an image that fills it. */
export function fillWithImage(element: Element): HTMLImageElement {
  const image = new Image();
  image.style.width = '100%';
  image.style.height = '100%';
  element.textContent = '';
  element.appendChild(image);
  return image;
}

export function showQrCode(element: Element, text: string | null | undefined): void {
  const image = fillWithImage(element);
  // There is no code of an empty text.
  if (!text) return;
  toDataURL(text, { margin: 1 }, (error, uri) => {
    if (error) throw error;
    image.src = uri;
  });
}
