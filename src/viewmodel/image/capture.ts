import i18next from 'i18next';
import { compileExpression } from '../../core/codeBinder';
import { ReportingLevel } from '../../device/reporting';
import type { Image } from '../../model/data/image';
import type { CaptureRule } from '../../settings/imageCapture';
import type { ImageVm } from '../imageVm';
import { countPhotos, findNextSlot, makeSlots, type Photo, photosOf } from './slots';

/** The rule that replaces an unknown one: no photos can be taken, and the driver can leave the page. */
const unknownRule: Partial<CaptureRule> = { allowDeleteImage: true, allowAbort: true };

const textOr = (key: string, fallback: string): string => (i18next.exists(key) ? i18next.t(key) : fallback);

/** Starts a capture, and finds out which photos are still missing. */
export const capture = {
  /**
   * Starts a capture.
   *
   * @param items the records for which the photos are taken; an expression of the rule can use them
   */
  initRule(ruleName: string, contentType = '', items: readonly unknown[] = []): true {
    this._startCapture(ruleName, contentType, items);
    this.calcImageState();
    return true;
  },

  _startCapture(ruleName: string, contentType: string, items: readonly unknown[]): void {
    const rule = this._findRule(ruleName);
    this._shownIds.clear();
    this._offerPool();
    this.data(makeSlots(this._mandatoryOf(rule, items), rule.optional, ruleName));
    this.cameraSettings(rule.camera ?? {});
    this.contentType(contentType || 'UNSPECIFIED');
    this.seriesId(this.model.generateUniqueId());
    if (rule.acquireMode) this.acquireMode(rule.acquireMode);
    this.imageCaptureHeader(rule.header ?? '');
    if (rule.headerCaption) this.headerCaption(rule.headerCaption);
    this.allowDeleteImage(!!rule.allowDeleteImage);
    this.allowAbort(!!rule.allowAbort);
    this.autoOptional(!!rule.autoOptional);
    this.useImagePool(!!rule.useImagePool && !!this.mdSettings.getSettings('imageCapture.useImagePool'));
    this.brandingTemplate(rule.brandingTemplate ?? '');
    this.brandingDateTimeFormat(rule.brandingDateTimeFormat ?? '');
    this.brandingFontSize(rule.brandingFontSize || 11);
    this.activeImage(null);
  },

  _findRule(name: string): Partial<CaptureRule> {
    const rule = this.mdSettings.getSettings('imageCapture.rules')?.[name];
    if (rule) return rule;
    this.reporting.report(
      ReportingLevel.CRITICAL,
      'settings',
      'viewmodel/imageVm',
      'initRule',
      'Error: Unknown imageCapture rule',
      [['rule', name]],
    );
    return unknownRule;
  },

  _mandatoryOf(rule: Partial<CaptureRule>, items: readonly unknown[]): CaptureRule['mandatory'] {
    const { mandatory = [], mandatoryOverride } = rule;
    if (!mandatoryOverride) return mandatory;
    try {
      const override = compileExpression(mandatoryOverride, ['self', 'items']);
      const result = override.call(this.baseVm, this.baseVm, items);
      // An expression can return a list with gaps, for example "[isLarge ? { subject, count } : null]".
      return Array.isArray(result) ? result.filter(Boolean) : mandatory;
    } catch (error) {
      this.errorHandler.notifyError(error as object);
      return mandatory;
    }
  },

  /** Counts the photos and finds the slot for the next one. Returns false if there is none. */
  calcImageState(): boolean {
    const photos = photosOf(this.data());
    photos.forEach((photo, index) => {
      photo.meta.index(index);
    });
    this.count(photos.length);
    const { acquire, slot } = findNextSlot(this.data());
    this.acquire(acquire);
    // If there is no free slot, pages keep showing the subject of the last one.
    if (slot) this.nextElement(slot);
    return acquire !== 'no';
  },

  /**
   * @param kind "requiredImages", "existingImages" or "missingImages"
   * @param selection "man" for mandatory photos, "opt" for the others, "all"
   */
  calcImageVisible(kind: string, selection?: string): number {
    return countPhotos(this.data(), kind, selection);
  },

  setActiveImage(photo: Image | null): true {
    this.activeImage(photo as Photo | null);
    return true;
  },

  getSubjectName(rule: string, subject: string): string {
    return textOr(`imageCapture.${rule}.subjectText.${subject}`, subject);
  },

  getSubjectInstruction(rule: string, subject: string): string {
    return textOr(`imageCapture.${rule}.subjectInstruction.${subject}`, subject);
  },
} satisfies ThisType<ImageVm>;
