import { isPresent } from '../../../core/fields';
import { lcFirst } from '../../../core/text';
import { Image } from '../../data/image';
import type { KeyValuePairs } from '../../data/keyValuePairs';

interface HostImage {
  ImageId: string;
  SeriesId: string;
  DateTime: string;
  ContentType: string;
  FileType: string;
  Content: string;
}

/**
 * A key with its value. The member that contains the value is named after the type: `{ Key: 'weight', Decimal: 7.5 }`.
 */
interface HostKeyValuePair {
  Key: string;
  ImageList?: HostImage[];
  [type: string]: unknown;
}

const readImage = (image: HostImage): Image =>
  Object.assign(new Image(), {
    id: image.ImageId,
    seriesId: image.SeriesId,
    datetime: image.DateTime,
    contentType: image.ContentType,
    content: `data:image/${image.FileType === 'PNG' ? 'png' : 'jpeg'};base64,${image.Content}`,
  });

export function mapKeyValuePairs(list?: HostKeyValuePair[] | null): KeyValuePairs {
  const pairs: KeyValuePairs = {};
  for (const { Key, ...values } of Array.isArray(list) ? list : [])
    for (const [name, value] of Object.entries(values).filter(([, value]) => isPresent(value)))
      pairs[Key] = {
        type: lcFirst(name),
        value: name === 'ImageList' ? (Array.isArray(value) ? value : []).map(readImage) : value,
      };
  return pairs;
}
