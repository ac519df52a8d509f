import { applyBindings, removeNode } from 'knockout';
import type { BaseVm } from '../contracts/baseVm';
import { LanguageModule } from '../contracts/languageModule';
import { MdTemplates } from '../contracts/mdTemplates';
import { Reporting, ReportingLevel } from '../device/reporting';
import { BusyItem, BusyItemType } from './busyItem';
import { Container, Inject } from './dependencyInjection';
import { ErrorHandler } from './errorHandler';
import { type Includes, PageBuilder } from './pageBuilder';
import { Signal } from './signal';

/** What a page hears: it is on top now, it is shown (again), it is no longer on top. */
type PageEvent = 'pageshow' | 'pageactive' | 'pagehide';

const ACTIVE_PAGE = 'mox-active-page';

const raise = (page: Element | undefined, event: PageEvent): void => {
  page?.dispatchEvent(new Event(event));
};

/** What shows whether something is chosen: a cell of a list, or an icon by itself. */
const findMark = (target: Element): Element | null =>
  target.closest('.mox-mark') ?? target.closest('[class*="_marked"]');

/** In milliseconds. Gloves and cold fingers tap twice where one choice is meant. */
const ONE_TAP = 500;

const findContent = (page?: Element): Element | null | undefined => page?.querySelector('.mox-page-content');

let createdViews = 0;

/** A page, bound to the view model of its module. */
export class View {
  /** The view that the user sees. */
  static topMostViewId: string | null = null;
  /** Another view is on top. */
  static readonly viewChangedEvent = new Signal<[viewId: string]>();
  /** A view was loaded, or loaded again. */
  static readonly viewRenderedEvent = new Signal<[viewId: string]>();

  @Inject(() => ErrorHandler) private readonly errorHandler!: ErrorHandler;
  @Inject(() => LanguageModule) private readonly languageModule!: LanguageModule;
  @Inject(() => MdTemplates) private readonly mdTemplates!: MdTemplates;
  @Inject(() => Reporting) private readonly reporting!: Reporting;

  readonly viewId = `view_${++createdViews}`;
  /** Templates of the settings; the page is loaded again when one of them changes. */
  private loadedTemplates: ReadonlySet<string> = new Set();
  private root?: HTMLElement;
  private lastTap?: { mark: Element; timeStamp: number };
  /** False when the page does not fit its view model, and blocks all input while it is on top. */
  isBound = false;
  /** Nobody is to work with a page that is only half bound. */
  private readonly bindingFailure = new BusyItem(BusyItemType.SYNC);

  /** @param attributes of the page's element */
  constructor(
    readonly templateName: string,
    readonly viewmodel: BaseVm,
    public includes: Includes = {},
    private readonly attributes: Record<string, string> = {},
  ) {
    Container.fillInjectionsOf(this);
  }

  /**
   * Builds the page, also anew; false when its template is not found.
   *
   * @param isWhole with what the step includes
   */
  load(isWhole = true): boolean {
    const builder = new PageBuilder(isWhole ? this.includes : {});
    const root = builder.build(this.templateName);
    // What was left out comes back when the settings bring it in order.
    if (isWhole) this.loadedTemplates = builder.loadedTemplates;
    if (!root) return this.loadWithoutFaults();

    const previous = this.root;
    this.root = root;
    this.prepare(root);
    document.getElementById('zel3pagecontainer')?.appendChild(root);
    this.languageModule.addListener(this.i18n, this);
    this.mdTemplates.onTemplatesChanged.add(this.onTemplatesChanged, this);
    this.i18n();
    const scrollTop = findContent(previous)?.scrollTop ?? 0;
    if (previous) removeNode(previous);
    this.bind(root);
    if (!this.isBound && (this.loadWithoutFaults() || (isWhole && this.loadWithoutIncludes()))) return true;

    if (this.isTopMost()) {
      this.activate(root);
      const content = findContent(root);
      if (content) content.scrollTop = scrollTop;
    }
    return true;
  }

  /** A typing error in a page of the configuration costs its look: the page is the one of the app. */
  private loadWithoutFaults(): boolean {
    return this.mdTemplates.replaceFaulty(this.loadedTemplates) && this.load();
  }

  /** A header of the settings is not worth the page. */
  private loadWithoutIncludes(): boolean {
    return Object.values(this.includes).some(Boolean) && this.load(false);
  }

  /** Makes it the top page. */
  show(): void {
    if (this.isTopMost()) {
      raise(this.root, 'pageactive');
    } else if (this.root) {
      for (const page of document.querySelectorAll(`.${ACTIVE_PAGE}`)) {
        raise(page, 'pagehide');
        page.classList.remove(ACTIVE_PAGE);
      }
      View.topMostViewId = this.viewId;
      View.viewChangedEvent.dispatch(this.viewId);
      this.activate(this.root);
    }
  }

  isTopMost(): boolean {
    return View.topMostViewId === this.viewId;
  }

  destroy(): void {
    this.languageModule.removeListener(this.i18n, this);
    this.mdTemplates.onTemplatesChanged.remove(this.onTemplatesChanged, this);
    if (this.isTopMost()) {
      View.topMostViewId = null;
      raise(this.root, 'pagehide');
    }
    if (this.root) removeNode(this.root);
    this.root = undefined;
    this.bindingFailure.remove();
  }

  /** Translates the page. */
  i18n(): void {
    if (this.root) this.languageModule.translateDOMElement(this.root);
  }

  getDOMElement(): HTMLElement | null {
    return this.root ?? null;
  }

  onTemplatesChanged(names: readonly string[]): void {
    if (this.root && names.some((name) => this.loadedTemplates.has(name))) this.load();
  }

  private prepare(root: HTMLElement): void {
    root.id = this.viewId;
    root.classList.add('mox-page');
    for (const [name, value] of Object.entries(this.attributes)) root.setAttribute(name, value);

    const press = (isPressed: boolean) => (event: Event) =>
      (event.target as Element).closest('.mox-btn')?.classList.toggle('active', isPressed);
    root.addEventListener('touchstart', press(true), { passive: true });
    for (const end of ['touchend', 'touchmove', 'touchcancel'])
      root.addEventListener(end, press(false), { passive: true });
    root.addEventListener('click', (event) => this.ignoreSecondTap(event), true);
    root.addEventListener('pagehide', () => this.bindingFailure.setIdle());
    for (const type of ['swipe', 'scrollstart', 'click'])
      root.addEventListener(type, (event) => this.keepFromOthers(event));
  }

  /** What happens on a covered page is of no concern to anybody outside it. */
  private keepFromOthers(event: Event): void {
    if (this.isTopMost()) return;
    event.stopPropagation();
    const text = 'Stopping propagation of event';
    this.reporting.report(ReportingLevel.VERBOSE, 'application', 'core/view', 'onCapturingEvent', text, [
      'type',
      event.type,
    ]);
  }

  /** The time of the touch counts: on a slow device both may be handled late. */
  private ignoreSecondTap(event: Event): void {
    const mark = findMark(event.target as Element);
    if (!mark) return;
    const { timeStamp } = event;
    if (mark === this.lastTap?.mark && timeStamp - this.lastTap.timeStamp < ONE_TAP) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else this.lastTap = { mark, timeStamp };
  }

  private bind(root: HTMLElement): void {
    this.isBound = false;
    try {
      applyBindings(this.viewmodel, root);
      this.isBound = true;
    } catch (error) {
      this.errorHandler.notifyError(error as Error);
      return;
    }
    this.bindingFailure.setIdle();
    View.viewRenderedEvent.dispatch(this.viewId);
  }

  private activate(root: HTMLElement): void {
    if (!this.isBound) this.bindingFailure.setBusy();
    root.classList.add(ACTIVE_PAGE);
    raise(root, 'pageshow');
    raise(root, 'pageactive');
  }
}
