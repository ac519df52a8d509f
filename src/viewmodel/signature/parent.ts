import type { CallParams } from '../../contracts/baseVm';
import type { GroupageVm } from '../groupageVm';
import type { ImageVm } from '../imageVm';

/** The members that signatures use of the view model to which they belong. `image` is created before them. */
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
