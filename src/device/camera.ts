import { utils } from 'knockout';
import type { CameraPlugin } from '../../platform/plugins';
import type { Camera as CameraContract, CameraOptions } from '../contracts/camera';
import { getContentBox } from '../core/bindings/contentBox';
import { deepEquals } from '../core/deepEquals';
import { Container, Inject, Service } from '../core/dependencyInjection';
import { ignoreError } from '../core/ignoreError';
import { getTextGroup } from '../core/textGroup';
import { MdSettings } from '../masterData/mdSettings';
import { requirePlugin, wrapPlugin } from './error';
import { createOutcomeLog, listenTo } from './plugin';
import { SentConfiguration } from './sentConfiguration';

const CHECK_INTERVAL = 100;

const logOutcome = createOutcomeLog('device/camera');
const logConfiguration = createOutcomeLog('camera');
const endingsOf = (request: string) => [`${request} successful`, `${request} unsuccessful`];

type SimpleRequest = 'zoomIn' | 'zoomOut' | 'toggleFlashlight' | 'hidePreview' | 'showPreview';

/** Keeps the preview at the position of a page element. */
interface Watcher {
  element: Element;
  options: CameraOptions;
  isHidden: boolean;
  /** Whether there is no preview, because the camera cannot be used. */
  isLost: boolean;
  /** The area in which the preview was last shown, in pixels of the window. */
  place?: { x: number; y: number; width: number; height: number };
  end(): void;
}

function dispatchPreviewEvent(watcher: Watcher, isShown: boolean): void {
  watcher.isLost = !isShown;
  watcher.options.events?.preview?.(isShown);
}

/**
 * The camera. The platform draws the preview over the page, so the preview has to follow the element that leaves room
 * for it.
 */
@Service()
export class Camera implements CameraContract {
  @Inject(() => MdSettings) private readonly mdSettings!: MdSettings;

  private plugin?: CameraPlugin;
  private readonly sentConfiguration = new SentConfiguration();
  private configOverride: CameraOptions['config'];
  private watcher?: Watcher;

  constructor() {
    Container.fillInjectionsOf(this);
  }

  initialize(entry?: CameraPlugin): void {
    this.plugin = wrapPlugin(entry);
    if (!this.plugin) return;
    // An earlier page may have left its preview open.
    this.plugin.stopPreview().catch(ignoreError);
    listenTo(this.plugin, {
      takePicture: () => this.watcher?.options.events?.takePicture?.(),
      previewLost: () => this.watcher && dispatchPreviewEvent(this.watcher, false),
    });
    this.mdSettings.addListener(this.configure, this);
  }

  /** Configures the camera if the configuration has changed. */
  configure(): void {
    const { plugin } = this;
    if (!plugin) return;
    this.sentConfiguration
      .sendIfChanged(this.getConfiguration(), (changed) =>
        logConfiguration('configure', plugin.configure(changed), [], endingsOf('configuration')),
      )
      ?.catch(ignoreError);
  }

  bind(element: Element, options: CameraOptions = {}): boolean {
    if (this.watcher?.element === element) {
      this.watcher.options = options;
      // The camera may be free again, so the preview has to be started again.
      if (this.watcher.isLost) this.watcher.place = undefined;
      this.update();
    } else {
      this.unbind();
      if (this.plugin) this.watch(element, options);
      else options.events?.preview?.(false);
    }
    return true;
  }

  /** Ends the preview. */
  unbind(): boolean {
    if (!this.plugin) return false;
    this.plugin.stopPreview().catch(ignoreError);
    this.watcher?.end();
    this.watcher = undefined;
    return true;
  }

  /** Returns the picture as the data URI of a JPEG, or an empty text if the driver took none. */
  takePicture(): Promise<{ image: string }> {
    const taking = requirePlugin(this.plugin).then((plugin) => plugin.takePicture());
    return logOutcome('takePicture', taking, [], endingsOf('takePicture'), (picture) => [
      ['imageData length', picture?.image?.length],
    ]);
  }

  zoomIn(): void {
    this.ask('zoomIn');
  }

  zoomOut(): void {
    this.ask('zoomOut');
  }

  toggleFlashlight(): void {
    this.ask('toggleFlashlight');
  }

  /** Sends a request to the camera. Its outcome is only logged. */
  private ask(request: SimpleRequest, functionName: string = request): void {
    if (!this.plugin) return;
    logOutcome(functionName, this.plugin[request](), [], endingsOf(request)).catch(ignoreError);
  }

  private getConfiguration() {
    const settings = this.mdSettings.getGroup('core.camera');
    const { docScanner, flir } = settings;
    const override = this.configOverride ?? {};
    return {
      api: settings.api,
      camera: this.mdSettings.getSettings('core.camera.camera'),
      flashMode: settings.flashMode,
      maxWidth: override.maxWidth || settings.maxWidth,
      maxHeight: override.maxHeight || settings.maxHeight,
      quality: override.quality || settings.quality,
      docScannerType: docScanner?.type,
      docScannerAutoSnapping: docScanner?.autoSnapping,
      docScannerTranslations: getTextGroup('camera.docScanner'),
      flirTargetX: flir?.targetX / 100,
      flirTargetY: flir?.targetY / 100,
      flirTargetSize: flir?.targetSize / 100,
      useDocScanner: !!override.docScanner,
      useFLIR: !!override.flir,
    };
  }

  private watch(element: Element, options: CameraOptions): void {
    const update = () => this.update();
    const unbind = () => this.unbind();
    const timer = setInterval(update, CHECK_INTERVAL);
    window.addEventListener('resize', update);
    utils.domNodeDisposal.addDisposeCallback(element, unbind);
    const end = () => {
      clearInterval(timer);
      window.removeEventListener('resize', update);
      utils.domNodeDisposal.removeDisposeCallback(element, unbind);
    };
    this.watcher = { element, options, isHidden: false, isLost: false, end };
    this.update();
  }

  private update(): void {
    const { watcher, plugin } = this;
    if (!watcher || !plugin) return;
    const { element, options } = watcher;
    if (!document.body.contains(element)) {
      this.unbind();
      return;
    }
    const isHidden = element.getClientRects().length === 0;
    if (isHidden !== watcher.isHidden) {
      watcher.isHidden = isHidden;
      this.ask(isHidden ? 'hidePreview' : 'showPreview', 'watcherUpdate');
    }
    if (isHidden) return;
    const { left: x, top: y } = element.getBoundingClientRect();
    const { width, height } = getContentBox(element);
    const place = { x, y, width, height };
    if (deepEquals(place, watcher.place)) return;
    watcher.place = place;
    this.configOverride = options.config;
    this.configure();
    const starting = plugin.startPreview({ ...place, fill: !!options.fill });
    const notify = (isShown: boolean) => () => dispatchPreviewEvent(watcher, isShown);
    starting.then(notify(true), notify(false));
    logOutcome('watcherUpdate', starting, Object.entries(place), endingsOf('startPreview')).catch(
      ignoreError,
    );
  }
}
