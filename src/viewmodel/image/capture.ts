import i18next from 'i18next';
import { compileExpression } from '../../core/codeBinder';
import { ReportingLevel } from '../../device/reporting';
import type { Image } from '../../model/data/image';
import type { CaptureRule } from '../../settings/imageCapture';
import type { ImageVm } from '../imageVm';
import { countPhotos, findNextSlot, makeSlots, type Photo, photosOf } from './slots';

/** A capture without photos, which can be left. */
const unknownRule: Partial<CaptureRule> = { allowDeleteImage: true, allowAbort: true };

const textOr = (key: string, fallback: string): string => (i18next.exists(key) ? i18next.t(key) : fallback);

/** What one capture asks for, and how far it is. */
export const capture = {
  /**
   * Starts a capture.
   *
   * @param items what the photos are for; an expression of the rule may look at it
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
      // It may leave out some: "[isLarge ? { subject, count } : null]".
      return Array.isArray(result) ? result.filter(Boolean) : mandatory;
    } catch (error) {
      this.errorHandler.notifyError(error as object);
      return mandatory;
    }
  },

  /** Counts the photos and finds the place of the next one; false when there is none. */
  calcImageState(): boolean {
    const photos = photosOf(this.data());
    photos.forEach((photo, index) => {
      photo.meta.index(index);
    });
    this.count(photos.length);
    const { acquire, slot } = findNextSlot(this.data());
    this.acquire(acquire);
    // Screens go on showing the subject of the last one.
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
