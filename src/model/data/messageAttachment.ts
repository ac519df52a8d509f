/*
 * Holds a file attached to a message and derives its kind, MIME type, data URL and bytes from
 * three stored strings. The content type decides first; the file name only counts if the content
 * type is not a known one.
 */
import { observable } from 'knockout';
import { base64ToUint8 } from '../../core/base64';
import type { DateTime } from '../../core/date';
import { defineProperty } from '../../core/defineProps';
import { copyOf } from './copy';
import { ListMeta } from './listMeta';
import { TypedRecord } from './typedRecord';

const MIME_TYPES: Record<string, string> = {
  IMAGE_JPEG: 'image/jpeg',
  IMAGE_BMP: 'image/bmp',
  IMAGE_GIF: 'image/gif',
  IMAGE_PNG: 'image/png',
  IMAGE_TIFF: 'image/tiff',
  PDF: 'application/pdf',
  EXCEL: 'application/vnd.ms-excel',
};
const WORD_MIME_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';

export class MessageAttachment extends TypedRecord {
  /** The file's name. */
  name = '';
  @defineProperty('DateTime') datetime!: DateTime;
  contentType = '';
  /** Base64, or a whole data URL. */
  data = '';

  static getTypeByFileExtension(name: string): string {
    return /\.docx?$/i.test(name) ? 'Word' : 'unknown';
  }

  getType(): string {
    if (this.contentType.startsWith('IMAGE_')) return 'Image';
    if (this.contentType === 'PDF') return 'PDF';
    if (this.contentType === 'EXCEL') return 'Excel';
    return MessageAttachment.getTypeByFileExtension(this.name);
  }

  getMimeType(): string {
    // Both conditions are needed: `getType` also returns Word for other unknown content types if
    // the name ends in .doc or .docx.
    if (this.contentType === 'UNSPECIFIED' && this.getType() === 'Word') return WORD_MIME_TYPE;
    return MIME_TYPES[this.contentType] ?? 'application/octet-stream';
  }

  toBase64URL(): string {
    return this.data.startsWith('data:') ? this.data : `data:${this.getMimeType()};base64,${this.data}`;
  }

  toUint8Array(): Uint8Array<ArrayBuffer> {
    // Cuts a data URL after its first comma, so "data:image/png;base64,AAAA" becomes "AAAA"; bare
    // Base64 stays as it is.
    return base64ToUint8(this.data.replace(/^data:[^,]*,/, ''));
  }

  clone(): this {
    return copyOf(this);
  }
}

/** Display state of an attachment. */
export class MessageAttachmentMeta extends ListMeta {
  /**
   * The index 0 is falsy too, so only a comparison with `false` tells the two apart.
   */
  index = observable<number | false>(false);
}
