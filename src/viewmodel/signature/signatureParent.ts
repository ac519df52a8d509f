import type { CallParams } from '../../contracts/baseVm';
import type { GroupageVm } from '../groupageVm';
import type { ImageVm } from '../imageVm';

/** The members of the module's view model that signatures use. `image` is created before the signatures. */
export interface SignatureParent {
  readonly callParams: CallParams;
  readonly groupage: Pick<
    GroupageVm,
    | 'changeDataByRule'
    | 'countStatusFlag'
    | 'data'
    | 'getSatisfactionByKey'
    | 'getStatusFlag'
    | 'resetSignature'
    | 'setSatisfaction'
    | 'signatureLength'
    | 'signerList'
    | 'signerName'
  >;
  readonly image: Pick<ImageVm, 'deleteImageByContentType' | 'getImagesFromSatisfactionRating'>;
}
