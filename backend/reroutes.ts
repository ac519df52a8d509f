/*
 * Moves stops to another tour through `dispatcher.reroute` and answers with the outcome. One
 * operation takes the ids of the stops from the request, the other takes all stops of a source
 * tour.
 */
import { idsOf } from './hostTours';
import type { Operation } from './operation';
import { notFound } from './refusal';

/** Operations that move stops to other tours. */
export const reroutes: Record<string, Operation> = {
  'OrderData/json/RerouteGroupageService': ({ parameters }, { dispatcher, reports }) => {
    const { ProcessElementList, TransactionElementList } = parameters.Reqdata.GroupageService;
    const ids: string[] = TransactionElementList.map(({ TaskId }: { TaskId: string }) => TaskId);
    // This must precede the move, so that an unknown id refuses the request before any stop has
    // changed its tour.
    reports.check('TaskId', ids);
    dispatcher.reroute(ids, ProcessElementList[0]?.ComObj ?? {});
    const GroupageService = dispatcher.find({
      level: 'TRANSACTION',
      isWanted: ({ TaskId }) => ids.includes(TaskId),
    });
    return { Response: { GroupageService } };
  },
  'OrderData/json/RerouteUnassignedPickup': ({ parameters }, { dispatcher }) => {
    const { SourceProcessRefId, DestinationProcessRefIdLabel, DestinationComObj } = parameters.Reqdata;
    const source = dispatcher.tours.find(({ id }) => idsOf(id).RefId === SourceProcessRefId);
    if (!source) throw notFound(`tour ${SourceProcessRefId}`);
    const stops = source.stops.map(({ id }) => id);
    // `Tour` comes last, so the label replaces a `Tour` that `DestinationComObj` may contain.
    const addressee = { ...DestinationComObj, Tour: DestinationProcessRefIdLabel };
    return { Response: { DestinationProcessTaskId: dispatcher.reroute(stops, addressee) } };
  },
};
