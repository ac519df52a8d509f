/*
 * Asks the back-end for pictures of packages or for the free space in pictures of a cargo area,
 * and converts the answers into the app's own records. In training mode each operation returns
 * before it sends anything and uses samples instead. Samples and real answers pass through the
 * same reading functions, so callers get the same shape from both. Missing parts of an answer
 * become empty lists, zeros or undefined, depending on the part.
 */
import { parseDateTime } from '../../../core/date';
import { isTruthy, keep } from '../../../core/fields';
import type { HostRecord } from '../../../core/objectSerializer';
import { Image, type ImageMarking } from '../../data/image';
import type { Process } from '../../data/task/process';
import { api } from '../api';
import { hostLevel } from '../requests/hostStatusDetails';
import { hostImage } from '../requests/images';
import { samplePicture } from '../samplePicture';
import type { WebService } from '../webservice';

/**
 * A picture as the back-end writes it. Content is bare base64, to which the prefix of a data URL
 * is added on reading.
 */
interface HostPicture {
  ImageId: string;
  SeriesId: string;
  DateTime: string;
  /** Always a JPEG. */
  Content: string;
  Description?: string;
  MarkingList?: ImageMarking[];
}

/**
 * The list is empty unless the code is 'OK', so a caller has to look at the code to tell a failed
 * search from one without pictures.
 */
export interface SearchResult {
  resultCode: string;
  imageList: Image[];
}

/**
 * The picture's own description takes precedence, and the given subject replaces a missing or
 * empty one.
 */
const readPicture = (
  { ImageId, SeriesId, DateTime, Content, Description, MarkingList }: HostPicture,
  contentType: string,
  subject?: string,
): Image =>
  Object.assign(new Image(), {
    id: ImageId,
    seriesId: SeriesId,
    datetime: parseDateTime(DateTime),
    content: `data:image/jpeg;base64,${Content}`,
    contentType,
    ...keep(isTruthy, { subject: Description || subject, markingList: MarkingList }),
  });

/**
 * Pictures that come with another code than 'OK' are ignored. With 'OK', a missing list counts as
 * an empty one.
 */
const readFound = (resultCode: string, pictures?: HostPicture[] | null): SearchResult => ({
  resultCode,
  imageList: resultCode === 'OK' ? (pictures ?? []).map((picture) => readPicture(picture, 'UNITSEARCH')) : [],
});

/**
 * Returns the result of a search in training mode.
 *
 * @param ids the ids of each picture and of its series
 */
const findSamples = (...ids: [id: string, seriesId: string][]): SearchResult =>
  readFound(
    'OK',
    ids.map(([ImageId, SeriesId], index) => ({
      ImageId,
      SeriesId,
      DateTime: '2017-03-02T07:05:36.3499448+01:00',
      Content: samplePicture,
      Description: `Karvel-Logo${index + 1}`,
      MarkingList: [{ X: index ? 350 : 125, Y: 180, Radius: 90 }],
    })),
  );

/** Free metres of the cargo area. "FSP" in a name means the number of free places for pallets. */
export interface LoadingMeters {
  /**
   * Partial, because an answer without this kind of lane gives an empty object, not zeros.
   */
  dualLane: Partial<Record<'midLeft' | 'midRight' | 'midLeftFSP' | 'midRightFSP' | 'midWholeFSP', number>>;
  guaranteed: number;
  guaranteedFSP: number;
  tripleLane: Partial<
    Record<'left' | 'middle' | 'right' | 'leftFSP' | 'middleFSP' | 'rightFSP' | 'wholeFSP', number>
  >;
}

/**
 * The names map each of our names to that of the back-end. Without a source the result is empty.
 * With one, every name is present, and missing values become 0: a source { Left: 2.5 } gives left
 * 2.5, middle 0 and right 0. The cast converts nothing.
 */
function readNumbers<Name extends string>(
  source: HostRecord | null | undefined,
  names: Record<Name, string>,
): Partial<Record<Name, number>> {
  const numbers: Partial<Record<Name, number>> = {};
  if (source)
    for (const name of Object.keys(names) as Name[]) numbers[name] = (source[names[name]] as number) || 0;
  return numbers;
}

/**
 * Both kinds of lanes have a member FreeStoringPositionsWhole, but each is read from its own
 * record, so midWholeFSP and wholeFSP are separate numbers.
 */
const readLoadingMeters = (host: HostRecord = {}): LoadingMeters => ({
  dualLane: readNumbers(host.DualLane as HostRecord, {
    midLeft: 'MidLeft',
    midRight: 'MidRight',
    midLeftFSP: 'FreeStoringPositionsMidLeft',
    midRightFSP: 'FreeStoringPositionsMidRight',
    midWholeFSP: 'FreeStoringPositionsWhole',
  }),
  guaranteed: (host.Guaranteed as number) || 0,
  guaranteedFSP: (host.GuaranteedStoringPositions as number) || 0,
  tripleLane: readNumbers(host.TripleLane as HostRecord, {
    left: 'Left',
    middle: 'Middle',
    right: 'Right',
    leftFSP: 'FreeStoringPositionsLeft',
    middleFSP: 'FreeStoringPositionsMiddle',
    rightFSP: 'FreeStoringPositionsRight',
    wholeFSP: 'FreeStoringPositionsWhole',
  }),
});

export interface CargoCapacity {
  images: Image[];
  loadingMeters: LoadingMeters;
}

interface HostCargoCapacity {
  Images?: HostPicture[];
  LoadingMeters?: HostRecord;
}

/**
 * No answer gives undefined, while an answer without content gives no images, guaranteed values of
 * 0 and empty lanes. Callers can thus tell the two apart.
 */
const readCargoCapacity = (answer?: HostCargoCapacity | null): CargoCapacity | undefined =>
  answer
    ? {
        images: (answer.Images ?? []).map((picture) => readPicture(picture, 'CARGO_AREA', 'TAKE')),
        loadingMeters: readLoadingMeters(answer.LoadingMeters),
      }
    : undefined;

/** Operations that search for pictures, or analyse them. */
export const searches = {
  unitSearchImage: `data:image/jpeg;base64,${samplePicture}`,

  /** Returns pictures of a missing package. */
  async unitSearch(taskId: string, providerId: string): Promise<SearchResult> {
    // The pairs are the id of a picture and that of its series. They give two pictures, whose
    // markings are at X 125 and X 350.
    if (this._trainingMode) return findSamples(['456', '123'], ['789', '456']);
    const Reqdata = { TaskId: taskId, ProviderId: providerId };
    const { Result } = await this.client.request(api.UnitSearch.SearchUnit, { Reqdata });
    // The pictures lie deep in the status of the found unit. If a step on the way is missing, the
    // list is empty; without a Result the code is undefined, which also gives no pictures.
    return readFound(Result?.ResultCode, Result?.Status?.Status?.StatusAddInfo?.ImageList);
  },

  // Differs from the search for a package in that it looks for a label on a given level, and that
  // the pictures lie directly in the result.
  async imageSearch(level: string, label: string, providerId: string): Promise<SearchResult> {
    if (this._trainingMode) return findSamples(['12345_a', '12345_a'], ['12345_b', '12345_b']);
    const Reqdata = { Level: hostLevel(level), RefIdLabel: label, ProviderId: providerId };
    const { Result } = await this.client.request(api.UnitSearch.GetImages, { Reqdata });
    return readFound(Result?.ResultCode, Result?.ImageList);
  },

  /** Returns the free space in pictures of the cargo area, or undefined if the back-end has found nothing. */
  async analyzeCargoCapacity(
    images: readonly Image[],
    providerId: string,
    tours: readonly Pick<Process, 'hostTaskRefId'>[],
    deviceDescription: string,
    cargoArea?: { depth: number; height: number; width: number } | null,
  ): Promise<CargoCapacity | undefined> {
    // A function, so that the training data is read just in training mode or on a simulated
    // device.
    const getSample = () => this.mdTrainingData.getCargoCapacityManagementData();
    if (this._trainingMode) return readCargoCapacity(getSample()?.data?.Response);
    // A simulated device has no camera that could show a cargo area, so it sends a recorded picture.
    const isSimulated = ['EMULATOR', 'LIVECONFIG'].includes(this.app.type);
    // False on a real device, and undefined if there is no recorded request. In both cases the
    // spread below adds nothing and the pictures keep their own content.
    const recorded = isSimulated && getSample()?.request?.params?.Reqdata?.Images?.[0];
    // The empty object allows the destructuring when no cargo area is given. CargoArea is then
    // left out of the request.
    const { depth, height, width } = cargoArea ?? {};
    // The order of the spreads matters: FileType and the recorded content must follow hostImage to
    // replace what it wrote. On a simulated device, all images get the content of the first
    // recorded picture but keep their other data.
    const Reqdata = {
      Images: images.map((image) => ({
        ...hostImage(image),
        FileType: 'JPG',
        ...(recorded && { Content: recorded.Content }),
      })),
      ProviderId: providerId,
      ProcessTaskIds: tours.map(({ hostTaskRefId }) => hostTaskRefId),
      Device: { description: deviceDescription },
      ...(cargoArea && { CargoArea: { depth, height, width } }),
    };
    const { Response } = await this.client.request(api.CargoCapacityManagement.Analyze, { Reqdata });
    return readCargoCapacity(Response);
  },
} satisfies ThisType<WebService>;
