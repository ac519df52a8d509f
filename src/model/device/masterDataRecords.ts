/*
 * Fetches addresses, customers and anonymous records and hands them to the managers that store
 * them. An update method packs its arguments into a request and gives it to OnlineTasks together
 * with an attempt, which calls the matching fetch method. That method asks the web service, waits
 * for the answer and passes it on with a note of what was requested in full. Storing is part of
 * the attempt, so an error there makes the attempt fail just as a failed request does.
 */
import { Container, Inject, Service } from '../../core/dependencyInjection';
import { type AddressAnswers, MdAddress } from '../../masterData/mdAddress';
import { type AnonymousAnswers, MdAnonymous } from '../../masterData/mdAnonymous';
import { MdCustomer } from '../../masterData/mdCustomer';
import { OnlineTaskCategory } from '../onlineTaskCategory';
import { OnlineTasks } from '../sending/onlineTasks';
import type { CustomerSearch } from '../webservice/operations/addressOperations';
import { WebService } from '../webservice/webservice';

/** Time of the last request in ISO 8601. If it is null, the back-end sends all records. */
type LastTime = string | null;

export interface AddressRequest {
  branchNo: string;
  types: string[];
  /** The time of the last request for each of the `types`, in the same order. */
  lastRequestTimes: LastTime[];
}

export interface CustomerRequest {
  branches: string[];
  /**
   * One time applies to all the branches, unlike the times per type in the other requests. Null
   * and undefined both ask for all records.
   */
  lastRequestTime?: LastTime;
  searchOptions?: CustomerSearch[];
}

export interface AnonymousRequest {
  types: string[];
  /**
   * Matched with `types` by index, so both lists must be in the same order.
   */
  lastRequestTimes: LastTime[];
}

/**
 * Returns the types without a last time, for which all records are requested. With types ['A',
 * 'B'] and times [null, t], the result is ['A']. A list of times that is too short counts as null
 * for the rest.
 */
const neverRequested = (types: string[], times: LastTime[] = []): string[] =>
  types.filter((_, index) => !times[index]);

/** Fetches master data that consist of single records. Each request is repeated until it succeeds. */
@Service()
export class MasterDataRecords {
  @Inject(() => WebService) private readonly webService!: WebService;
  @Inject(() => OnlineTasks) private readonly onlineTasks!: OnlineTasks;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  /**
   * Sends a single request without repeating it or storing the answer; the caller has to handle a
   * failure.
   */
  requestAddressesByBranchAndType(
    ...request: Parameters<WebService['requestAddressesByBranchAndType']>
  ): Promise<AddressAnswers> {
    return this.webService.requestAddressesByBranchAndType(...request);
  }

  requestCustomerMasterData(
    ...request: Parameters<WebService['getCustomerMasterData']>
  ): ReturnType<WebService['getCustomerMasterData']> {
    return this.webService.getCustomerMasterData(...request);
  }

  requestAnonymousMasterData(
    ...request: Parameters<WebService['getAnonymousMasterData']>
  ): Promise<AnonymousAnswers> {
    // The cast affects only the static type; the answer is not checked at run time.
    return this.webService.getAnonymousMasterData(...request) as Promise<AnonymousAnswers>;
  }

  requestAddressUpdate(branchNo: string, types: string[], lastRequestTimes: LastTime[]): Promise<void> {
    // The same object describes the task and feeds the attempt, so a repeated attempt asks with
    // the same times as the first.
    const request = { branchNo, types, lastRequestTimes };
    const attempt = () => this.fetchAddresses(request);
    return this.onlineTasks.tryUntilDone(OnlineTaskCategory.CATEGORY_ADDRESSES, request, attempt, {
      replace: true,
    });
  }

  requestCustomerUpdate(
    branches: string[],
    lastRequestTime?: LastTime,
    searchOptions?: CustomerSearch[],
  ): Promise<void> {
    const request = { branches, lastRequestTime, searchOptions };
    const attempt = () => this.fetchCustomers(request);
    return this.onlineTasks.tryUntilDone(OnlineTaskCategory.CATEGORY_CUSTOMERS, request, attempt, {
      replace: true,
    });
  }

  requestAnonymousUpdate(types: string[], lastRequestTimes: LastTime[]): Promise<void> {
    const request = { types, lastRequestTimes };
    const attempt = () => this.fetchAnonymous(request);
    return this.onlineTasks.tryUntilDone(OnlineTaskCategory.CATEGORY_ANONYMOUS, request, attempt, {
      replace: true,
    });
  }

  async fetchAddresses({ branchNo, types, lastRequestTimes }: AddressRequest): Promise<void> {
    const answers = await this.requestAddressesByBranchAndType(branchNo, types, lastRequestTimes);
    // The second argument tells the manager for which types the answer holds the full set rather
    // than only changes. It must be worked out from the times that were sent.
    await Container.get(MdAddress).updateAddresses(answers, neverRequested(types, lastRequestTimes));
  }

  async fetchCustomers({ branches, lastRequestTime, searchOptions }: CustomerRequest): Promise<void> {
    const answer = await this.requestCustomerMasterData(
      branches,
      lastRequestTime ?? undefined,
      searchOptions,
    );
    // True if no time was sent, which means that the answer is the full set of customers.
    await Container.get(MdCustomer).updateCustomers(answer, !lastRequestTime);
  }

  async fetchAnonymous({ types, lastRequestTimes }: AnonymousRequest): Promise<void> {
    const answers = await this.requestAnonymousMasterData(types, lastRequestTimes);
    await Container.get(MdAnonymous).updateAnonymous(answers, neverRequested(types, lastRequestTimes));
  }
}
