import type { StatusProps } from '../../masterData/mdStatusProps';
import type { Image } from '../../model/data/image';
import type { JobStatus } from '../../model/data/status/jobStatus';
import type { UnitStatus } from '../../model/data/status/unitStatus';
import type { EditState } from '../../model/utils/appConstants';
import { ruleNameOf } from '../image/ruleName';

type Flags = StatusProps['flags'];

/** Kinds of photos, by their names in the settings. They are only copied if the new status has this photo rule. */
const photoKinds: Record<string, { rule: string; contentType: string } | undefined> = {
  image: { rule: 'damage', contentType: 'DAMAGE' },
  docImage: { rule: 'document', contentType: 'DOCUMENTCAPTURE' },
  goodsImage: { rule: 'goods', contentType: 'GOODS' },
};

const isWanted = (demand: EditState | undefined): boolean => demand !== 'no';

/**
 * Functions that copy one kind of data from the former status to the new one. They do nothing if the former status has
 * no such data, or if the new status does not allow them. Each returns whether it has copied anything.
 */
const copiers: Record<string, ((from: JobStatus, to: JobStatus, flags: Flags) => boolean) | undefined> = {
  remark(from, to, flags) {
    if (!flags.remark || !from.remark) return false;
    to.remark = from.remark;
    return true;
  },
  packing(from, to, flags) {
    // The packing of a consignment is a list, which is copied. A package has a single record instead, which is created
    // again for each status.
    if (!flags.packing || !isWanted(flags.packing.data) || !Array.isArray(from.packing)) return false;
    if (from.packing.length === 0) return false;
    to.packing = from.packing;
    return true;
  },
  posInfo(from, to, flags) {
    if (!flags.posInfo || !from._positionInfo) return false;
    to.positionInfo = from._positionInfo;
    return true;
  },
  payment(from, to, flags) {
    if (!flags.payment || !isWanted(flags.payment.data) || !from._payment?.length) return false;
    to.payment = from._payment;
    return true;
  },
  extraServices(from, to, flags) {
    if (!flags.extraServices || !isWanted(flags.extraServices.acquire) || !from._extraServices) return false;
    to.extraServices = from._extraServices;
    return true;
  },
};

/**
 * Copies data from the former status to a new one. Returns whether anything was copied.
 *
 * @param names the data to copy, as the settings name them
 */
export function copyPreviousData(
  from: JobStatus | UnitStatus,
  to: JobStatus | UnitStatus,
  names: readonly string[],
  flags: Flags,
): boolean {
  const contentTypes = names.map((name) => {
    const kind = photoKinds[name];
    const { acquire, rule } = flags[name] ?? {};
    return kind && kind.rule === ruleNameOf(rule) && isWanted(acquire) ? kind.contentType : undefined;
  });
  const photos: Image[] = from.image
    .filter(({ contentType }) => contentTypes.includes(contentType))
    .map((image) => image.clone());
  if (photos.length > 0) to.image = photos;
  const carried = names.filter((name) => copiers[name]?.(from as JobStatus, to as JobStatus, flags));
  return photos.length > 0 || carried.length > 0;
}
