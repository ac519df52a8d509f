import { observable, observableArray } from 'knockout';
import type { CameraOptions } from '../contracts/camera';
import { AppInfo } from '../core/appInfo';
import { applyMixin } from '../core/applyMixin';
import { Container, Inject } from '../core/dependencyInjection';
import { ErrorHandler } from '../core/errorHandler';
import { Camera } from '../device/camera';
import { Reporting } from '../device/reporting';
import { MdSettings } from '../masterData/mdSettings';
import type { Task } from '../model/data/groupage/taskTypes';
import type { Image } from '../model/data/image';
import { Model } from '../model/model';
import { GeoModule } from '../model/positions/geoModule';
import { capture } from './image/capture';
import type { PhotoParent } from './image/photoParent';
import { pool } from './image/pool';
import { records } from './image/records';
import type { Acquisition, ImageElement, Photo } from './image/slots';
import { taking } from './image/taking';

const operations = { ...capture, ...records, ...taking, ...pool };
type Operations = typeof operations;

export { ImageElement } from './image/slots';

export interface ImageVm extends Operations {}

/**
 * The photos of one capture at a time. A rule of the settings defines which photos are taken. They are loaded from the
 * record to which they belong, and saved to it.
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
  /** Whether the next photo is mandatory or optional, or "no" if there is no room for one. */
  readonly acquire = observable<Acquisition>('no');
  /** The slot for the next photo. */
  readonly nextElement = observable<ImageElement | null>(null);
  /** The photo that the driver looks at, or has chosen for deletion. */
  readonly activeImage = observable<Photo | null>(null);
  readonly contentType = observable('');
  readonly seriesId = observable('');
  /** Ids of the photos that were loaded from a record or saved to one since the capture began. */
  readonly _shownIds = new Set<string>();
  /** Whether there is a camera that the app can use. */
  readonly hasCamera = observable(true);
  readonly cameraSettings = observable<NonNullable<CameraOptions['config']>>({});
  /** "guided" shows each photo for approval, "list" all of them. */
  readonly acquireMode = observable('');
  readonly allowDeleteImage = observable(true);
  readonly allowAbort = observable(true);
  /** Whether the camera opens again after a photo, if there is room for another one. */
  readonly autoOptional = observable(false);
  readonly useImagePool = observable(false);
  /**
   * Whether photos are mandatory for the record. If not, the driver may leave out even those that the rule requires.
   */
  readonly editState = observable<Acquisition>('mandatory');
  /** Name of the template for the header. */
  readonly imageCaptureHeader = observable<string | null>(null);
  readonly headerCaption = observable('');
  readonly cameraAbortIcon = observable('mox_icons_cancel');
  /** Template of the text that is written on each new photo. */
  readonly brandingTemplate = observable('');
  readonly brandingDateTimeFormat = observable('');
  /** The font size in pixels. */
  readonly brandingFontSize = observable(11);
  /** The task whose data the text can contain. */
  readonly brandingData = observable<Task | null>(null);
  /** Photos of the pool that the driver can choose. */
  readonly imagePool = observableArray<Photo>();
  imagePoolOriginal: Image[] = [];
  /** Ids of the photos from the pool that were saved to records. */
  _takenFromPool = new Set<string>();

  constructor(readonly baseVm: PhotoParent) {
    Container.fillInjectionsOf(this);
  }

  destroy(): void {}
}

applyMixin(ImageVm.prototype, operations);
