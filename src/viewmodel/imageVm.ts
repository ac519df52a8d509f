import { observable, observableArray } from 'knockout';
import type { CameraOptions } from '../contracts/camera';
import { AppInfo } from '../core/appInfo';
import { Container, Inject } from '../core/dependencyInjection';
import { ErrorHandler } from '../core/errorHandler';
import { joinMembers } from '../core/joinMembers';
import { Camera } from '../device/camera';
import { Reporting } from '../device/reporting';
import { MdSettings } from '../masterData/mdSettings';
import type { Task } from '../model/data/groupage/tasks';
import type { Image } from '../model/data/image';
import { Model } from '../model/model';
import { GeoModule } from '../model/positions/geoModule';
import { capture } from './image/capture';
import type { PhotoParent } from './image/parent';
import { pool } from './image/pool';
import { records } from './image/records';
import type { Acquisition, ImageElement, Photo } from './image/slots';
import { taking } from './image/taking';

const operations = { ...capture, ...records, ...taking, ...pool };
type Operations = typeof operations;

export { ImageElement } from './image/slots';

export interface ImageVm extends Operations {}

/**
 * The photos of one capture at a time. A rule of the settings says what is to be photographed. The photos come from the
 * record that they are for and go back to it.
 */
export class ImageVm {
  @Inject(() => MdSettings) readonly mdSettings!: MdSettings;
  @Inject(() => Camera) readonly moxCamera!: Camera;
  @Inject(() => Reporting) readonly reporting!: Reporting;
  @Inject(() => ErrorHandler) readonly errorHandler!: ErrorHandler;
  @Inject(() => AppInfo) readonly app!: AppInfo;
  @Inject(() => GeoModule) readonly geoModule!: GeoModule;
  @Inject(() => Model) readonly model!: Model;

  readonly data = observableArray<ImageElement>();
  readonly count = observable(0);
  /** What is still to be taken. */
  readonly acquire = observable<Acquisition>('no');
  /** Where the next photo goes. */
  readonly nextElement = observable<ImageElement | null>(null);
  /** The photo that is looked at, or chosen for deletion. */
  readonly activeImage = observable<Photo | null>(null);
  readonly contentType = observable('');
  readonly seriesId = observable('');
  /** Of the photos that came from a record or went to one since the capture began. */
  readonly _shownIds = new Set<string>();
  /** False when there is no camera that the app can use. */
  readonly hasCamera = observable(true);
  readonly cameraSettings = observable<NonNullable<CameraOptions['config']>>({});
  /** "guided" shows each photo for approval, "list" all of them. */
  readonly acquireMode = observable('');
  readonly allowDeleteImage = observable(true);
  readonly allowAbort = observable(true);
  /** The camera opens again while there is room. */
  readonly autoOptional = observable(false);
  readonly useImagePool = observable(false);
  /** How much what is photographed needs photos. */
  readonly editState = observable<Acquisition>('mandatory');
  /** Name of a template. */
  readonly imageCaptureHeader = observable<string | null>(null);
  readonly headerCaption = observable('');
  readonly cameraAbortIcon = observable('mox_icons_cancel');
  /** The text on each new photo. */
  readonly brandingTemplate = observable('');
  readonly brandingDateTimeFormat = observable('');
  /** In pixels. */
  readonly brandingFontSize = observable(11);
  /** Whose data the text can tell. */
  readonly brandingData = observable<Task | null>(null);
  /** Offered for choice. */
  readonly imagePool = observableArray<Photo>();
  imagePoolOriginal: Image[] = [];
  /** Ids of photos of the pool that records have got. */
  _takenFromPool = new Set<string>();

  constructor(readonly baseVm: PhotoParent) {
    Container.fillInjectionsOf(this);
  }

  destroy(): void {}
}

joinMembers(ImageVm.prototype, operations);
