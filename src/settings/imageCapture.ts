/** One photo, or several of the same subject. */
interface Photos {
  subject: string;
  count: number;
}

/** A rule for photos: what the driver must and may photograph, and how. */
export interface CaptureRule {
  mandatory: Photos[];
  optional: Photos;
  mandatoryOverride: string;
  acquireMode: 'list' | 'guided';
  header: string;
  headerCaption: string;
  useImagePool: boolean;
  /** Sizes in pixels, quality in percent. 0: the value of `core.camera` applies. */
  camera: { maxWidth: number; maxHeight: number; quality: number; docScanner: boolean };
  brandingTemplate: string;
  brandingDateTimeFormat: string;
  brandingFontSize: number;
  allowDeleteImage: boolean;
  allowAbort: boolean;
  autoOptional: boolean;
}

function rule(mandatory: Photos[], optional: Photos, differences: Partial<CaptureRule> = {}): CaptureRule {
  return {
    mandatory,
    optional,
    mandatoryOverride: '',
    acquireMode: 'list',
    header: '',
    headerCaption: 'imageCapture.title',
    useImagePool: false,
    camera: { maxWidth: 0, maxHeight: 0, quality: 0, docScanner: false },
    brandingTemplate: '',
    brandingDateTimeFormat: 'YYYYMMDDHHmmssZZ',
    brandingFontSize: 11,
    allowDeleteImage: true,
    allowAbort: true,
    autoOptional: false,
    ...differences,
  };
}

const photos = (subject: string, count: number): Photos => ({ subject, count });
const noMore = () => photos('', 0);

const consignment = { header: 'masterData/templates/infoHeader/imageCaptureInfoHeader' };
const fromPool = { ...consignment, useImagePool: true };
const guided: Partial<CaptureRule> = {
  acquireMode: 'guided',
  header: 'masterData/templates/infoHeader/intraInfoHeader',
  useImagePool: true,
};
const loadingUnit = { header: 'masterData/templates/infoHeader/loadingUnitInfoHeader' };

const rules = (): Record<string, CaptureRule> => ({
  optional: rule([], photos('TAKE', 4), consignment),
  damage: rule([photos('TOTAL', 2), photos('LABEL', 1)], photos('DAMAGE', 1), fromPool),
  accident: rule([photos('TOTAL', 2), photos('LABEL', 1)], photos('DAMAGE', 1), fromPool),
  document: rule([photos('TOTAL', 1)], photos('TOTAL', 4), fromPool),
  simpledamage: rule([photos('DAMAGE', 1)], photos('DAMAGE', 2), fromPool),
  packagedoc: rule(
    [photos('LABEL', 1), photos('PACKAGE', 1), photos('DAMAGE', 1)],
    photos('DAMAGE', 1),
    guided,
  ),
  bulkiness: rule([photos('VIEW_ONE', 1), photos('VIEW_TWO', 1)], noMore(), guided),
  loadingdoc: rule([photos('LOADING_AREA', 1)], photos('LOADING_AREA', 1), guided),
  vehicleCheck: rule([photos('VEHICLE_DAMAGE', 1)], photos('VEHICLE_DAMAGE', 1)),
  message: rule([], photos('TAKE', 10)),
  tachoArchiveDriverEvent: rule([], photos('TAKE', 3)),
  tachoArchiveComment: rule([], photos('TAKE', 3)),
  tachoArchiveInstruction: rule([], photos('TAKE', 3)),
  cargoCapacityManagement: rule([photos('TAKE', 1)], noMore()),
  loadingUnit: rule([], photos('TAKE', 4), loadingUnit),
  UNITSEARCH: rule([], photos('TAKE', 99), {
    ...consignment,
    headerCaption: 'imageCapture.processingProcess.title',
    allowDeleteImage: false,
  }),
  deposit_permission: rule([photos('JOB', 1), photos('LABEL', 1)], photos('DEPOSIT_PERMISSION', 1), fromPool),
  packing: rule([photos('TAKE', 1)], photos('TAKE', 9), consignment),
  packingAccountTransaction: rule(
    [photos('PACKING_ACCOUNT_TRANSACTION', 1)],
    photos('PACKING_ACCOUNT_TRANSACTION', 2),
    consignment,
  ),
  goods: rule([photos('TOTAL', 1)], photos('GOODS', 4), consignment),
  satisfactionRating: rule([photos('TOTAL', 1)], photos('SATISFACTION_RATING', 3), consignment),
});

export const imageCapture = () => ({
  rules: rules(),
  /**
   * If this is off, no rule offers photos from the pool, even if its own `useImagePool` is on. The pool has the photos
   * of work that was cancelled.
   */
  useImagePool: false,
  enableManualRotation: false,
  showRefIdLabel: false,
  showJobInfoHeader: false,
  showUnitInfoHeader: false,
});
