import { toDataURL } from 'qrcode';

/**
 * Replaces the content of an element by an image that fills it. If the text is empty, there is no image, because there
 * is no code for it.
 */
export function showCode(
  element: Element,
  text: string | null | undefined,
  draw: (image: HTMLImageElement, text: string) => void,
): void {
  element.textContent = '';
  if (!text) return;
  const image = new Image();
  image.style.width = '100%';
  image.style.height = '100%';
  element.appendChild(image);
  draw(image, text);
}

export function drawQrCode(image: HTMLImageElement, text: string): void {
  toDataURL(text, { margin: 1 }, (error, uri) => {
    if (error) throw error;
    image.src = uri;
  });
}
