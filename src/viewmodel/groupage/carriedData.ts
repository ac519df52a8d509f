import type { StatusProps } from '../../masterData/mdStatusProps';
import type { Image } from '../../model/data/image';
import type { JobStatus } from '../../model/data/status/jobStatus';
import type { UnitStatus } from '../../model/data/status/unitStatus';
import type { EditState } from '../../model/utils/appConstants';
import { ruleNameOf } from '../image/ruleName';

type Flags = StatusProps['flags'];

/** Photos are taken over by what they show, if the new status takes such photos by this rule. */
const photoKinds: Record<string, { rule: string; contentType: string } | undefined> = {
  image: { rule: 'damage', contentType: 'DAMAGE' },
  docImage: { rule: 'document', contentType: 'DOCUMENTCAPTURE' },
  goodsImage: { rule: 'goods', contentType: 'GOODS' },
};

const isWanted = (demand: EditState | undefined): boolean => demand !== 'no';

/** Each takes its data over if there is any and the new status has a use for it, and gives whether it did. */
const carriers: Record<string, ((from: JobStatus, to: JobStatus, flags: Flags) => boolean) | undefined> = {
  remark(from, to, flags) {
    if (!flags.remark || !from.remark) return false;
    to.remark = from.remark;
    return true;
  },
  packing(from, to, flags) {
    // A package has a single record, which is made anew for each status.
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

/** What a new status takes over from the one before, by names of the settings. Gives whether there was anything. */
export function carryData(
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
  const carried = names.filter((name) => carriers[name]?.(from as JobStatus, to as JobStatus, flags));
  return photos.length > 0 || carried.length > 0;
}
