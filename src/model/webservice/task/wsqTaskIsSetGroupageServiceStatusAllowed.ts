import { isTruthy, keep } from '../../../core/fields';
import type { ProcessingOptions } from '../processingOptions';
import { chooseProcessingInterface, type ProcessingParameters, ProcessingTask } from './processingTask';
import { TaskType } from './wsqTask';

/** The status that the driver wants to set, and who allows it. */
export interface Authorization {
  process?: { refId: string; taskRefId: string } | null;
  authorizationCode?: string;
  authorizedBy?: string;
  packageStatusCode?: string;
}

interface Parameters extends ProcessingParameters {
  objectAllowed: Authorization;
}

/** Asks whether the driver may set a status. */
export class IsSetGroupageServiceStatusAllowedTask extends ProcessingTask<boolean, Parameters> {
  constructor(parameters: Parameters, uniqueRequestId?: string) {
    super(TaskType.IsSetGroupageServiceStatusAllowed, parameters, uniqueRequestId);
  }

  static create(
    { process, ...codes }: Authorization,
    options?: ProcessingOptions | null,
  ): IsSetGroupageServiceStatusAllowedTask {
    const tour = process && { refId: process.refId, taskRefId: process.taskRefId };
    return new IsSetGroupageServiceStatusAllowedTask({
      ...chooseProcessingInterface(options),
      objectAllowed: { ...codes, process: tour },
    });
  }

  async execute(): Promise<boolean> {
    const { objectAllowed, webserviceInterface, directHostId } = this.parameters;
    const { process, authorizationCode, authorizedBy, packageStatusCode } = objectAllowed;
    const isOfNone = !this.isOrderManagement && !process;
    const UniqueIdentifier = isOfNone ? null : this.findOpen(process ?? {});
    if (!UniqueIdentifier && !isOfNone) return this.unopened;
    const DirectHostId = webserviceInterface === 'DirectHostInterface' && directHostId;
    const answer = await this.ask({
      SetGroupageServiceStatusParameter: [
        {
          UniqueIdentifier,
          AuthorizationCode: authorizationCode ?? '',
          AuthorizedBy: authorizedBy ?? '',
          PackageStatusCode: packageStatusCode ?? '',
        },
      ],
      ...keep(isTruthy, { DirectHostId }),
    });
    const results = this.listOf<{ Result?: unknown }>(answer, 'SetGroupageServiceStatusResults');
    return (this.isOrderManagement ? results.slice(0, 1) : results).some(({ Result }) => Result);
  }
}
