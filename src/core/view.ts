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

/**
 * The events of a page: "pageshow" when it comes to the top, "pageactive" whenever it is shown, even if it was on top
 * before, and "pagehide" when it is no longer on top.
 */
type PageEvent = 'pageshow' | 'pageactive' | 'pagehide';

const ACTIVE_PAGE = 'mox-active-page';

const raise = (page: Element | undefined, event: PageEvent): void => {
  page?.dispatchEvent(new Event(event));
};

/** Returns the element that shows whether something is chosen: a cell of a list, or an icon by itself. */
const findMark = (target: Element): Element | null =>
  target.closest('.mox-mark') ?? target.closest('[class*="_marked"]');

/**
 * Milliseconds in which a second tap on the same mark is ignored. Gloves and cold fingers often tap twice for one
 * choice.
 */
const ONE_TAP = 500;

const findContent = (page?: Element): Element | null | undefined => page?.querySelector('.mox-page-content');

let createdViews = 0;

/** A page, bound to the view model of its module. */
export class View {
  /** Id of the view that the user sees. */
  static topMostViewId: string | null = null;
  /** Dispatched when another view is on top. */
  static readonly viewChangedEvent = new Signal<[viewId: string]>();
  /** Dispatched when a view was loaded, or loaded again. */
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
  /** Whether the page could be bound to its view model. If not, it blocks all input while it is on top. */
  isBound = false;
  /** Blocks input while the page is only partly bound, because nobody must work with it. */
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
   * Builds the page, or builds it again. Returns false if its template is not found.
   *
   * @param isWhole whether the page contains the templates that the step includes
   */
  load(isWhole = true): boolean {
    const builder = new PageBuilder(isWhole ? this.includes : {});
    const root = builder.build(this.templateName);
    // The names of the included templates are kept even if the page is loaded without them. If the settings correct one
    // of them, the page is loaded again with it.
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

  /**
   * Loads the page with the app's own templates if those of the configuration are faulty. Returns whether that was
   * possible.
   */
  private loadWithoutFaults(): boolean {
    return this.mdTemplates.replaceFaulty(this.loadedTemplates) && this.load();
  }

  /**
   * Loads the page without the templates that the step includes, because the page matters more than a faulty header.
   * Returns whether that was possible.
   */
  private loadWithoutIncludes(): boolean {
    return Object.values(this.includes).some(Boolean) && this.load(false);
  }

  /** Shows the page on top of all others. */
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
      root.addEventListener(type, (event) => this.stopIfCovered(event));
  }

  /** Stops the events of a covered page, so that no listener outside of the page gets them. */
  private stopIfCovered(event: Event): void {
    if (this.isTopMost()) return;
    event.stopPropagation();
    const text = 'Stopping propagation of event';
    this.reporting.report(ReportingLevel.VERBOSE, 'application', 'core/view', 'onCapturingEvent', text, [
      'type',
      event.type,
    ]);
  }

  /**
   * Ignores a second tap on the same mark. The times of the touches are compared, not the times at which the app
   * handles them, because a slow device may handle both late.
   */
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
