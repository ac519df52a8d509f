import type { CallParams } from '../../contracts/baseVm';
import type { GroupageVm } from '../groupageVm';
import type { ImageVm } from '../imageVm';

/** What signatures use of the view model that they belong to. Its photos are made before them. */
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
