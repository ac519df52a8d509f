// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { taskLevels } from '../../model/data/taskLevel';
import type { GroupageVm } from '../groupageVm';
import { startTour } from './testing/startTour';

let tour: Awaited<ReturnType<typeof startTour>>;
let vm: GroupageVm;
beforeEach(async () => {
  vi.restoreAllMocks();
  tour = await startTour();
  vm = tour.openModule();
});

test('stops get the positions that the back-end has calculated, in all modules', async () => {
  const ask = vi.spyOn(tour.model, 'getNewOrderingOfStops');
  // Nothing is loaded yet, so there are no tours to ask about and the method returns before the
  // request.
  await vm.getNewOrderingOfStops();
  expect(ask).not.toHaveBeenCalled();
  await vm.getData('tra', [], taskLevels);
  const [first, second] = vm.data().tra();
  // Swaps the first two stops. The other three are missing from the answer and must keep their
  // positions, which gives 1, 0, 3, 4, 5.
  const positions = [
    { traRefId: second!.refId, positionNo: 0 },
    { traRefId: first!.refId, positionNo: 1 },
  ];
  ask.mockResolvedValue({ [vm.data().pro()[0]!.refId]: positions });
  await vm.getNewOrderingOfStops();
  // The stops do not count as changed, because there are no new statuses to send.
  expect(vm.data().getChangedIdMap().tra).toEqual({});
  // The positions are saved without being awaited, so a newly opened module is asked repeatedly
  // until it reads the stored order.
  await vi.waitFor(async () => {
    const stored = await tour.openModule().getDataSet('tra', [], ['tra']);
    expect(stored.tra().map(({ positionNo }) => positionNo)).toEqual([1, 0, 3, 4, 5]);
  });
});

test('a consignment note is opened if there is one', async () => {
  const launchApplicationByUri = vi.fn();
  vm = tour.openModule({}, { software: { launchApplicationByUri } });
  await vm.getData('job', [], ['job']);
  const [job] = vm.data().job();
  const pdf = new Uint8Array([37, 80]);
  // The first request finds no note and must not write a file. The second gets the bytes that are
  // written and then opened.
  const ask = vi.spyOn(tour.model, 'requestECMR').mockResolvedValueOnce(null).mockResolvedValueOnce(pdf);
  vi.spyOn(vm.file, 'getDataUri').mockImplementation((path) => `file:///${path}`);
  const write = vi.spyOn(vm.file, 'writeFile').mockResolvedValue();
  await vm.requestAndOpenECMR(job!);
  expect(write).not.toHaveBeenCalled();
  await vm.requestAndOpenECMR(job!);
  expect(write).toHaveBeenCalledExactlyOnceWith('file:///ecmr.pdf', pdf);
  expect(launchApplicationByUri).toHaveBeenCalledExactlyOnceWith('file:///ecmr.pdf', 'application/pdf');
  // A failed request must reach the caller instead of looking like a missing note.
  ask.mockRejectedValueOnce(new Error('offline'));
  await expect(vm.requestAndOpenECMR(job!)).rejects.toThrow('offline');
});
