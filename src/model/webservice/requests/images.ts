import { writtenValue } from '../../../core/defineProps';
import type { HostRecord } from '../../../core/objectSerializer';
import type { Image } from '../../data/image';

const MARKER = 'base64,';

/** Returns the base64 data of a data URL. Other texts are returned unchanged. */
export function encodedData(dataUrl: string): string {
  const start = dataUrl.indexOf(MARKER);
  return start < 0 ? dataUrl : dataUrl.slice(start + MARKER.length);
}

export const hostImage = (image: Image): HostRecord => ({
  ImageId: image.id,
  SeriesId: image.seriesId,
  DateTime: writtenValue(image, 'datetime')?.toISOString() ?? null,
  ContentType: image.contentType,
  FileType: image.content.includes('image/png') ? 'PNG' : 'JPG',
  Content: encodedData(image.content),
});

export const hostImages = (images?: readonly Image[] | null): HostRecord[] => (images ?? []).map(hostImage);
