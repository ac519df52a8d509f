import { computed, type Observable, type ObservableArray, observable, observableArray } from 'knockout';

/** Data that a page and its inputs share with the view step that shows them. */
export class ViewStepData {
  /** Validity of inputs by name. */
  readonly validFlags: Record<string, Observable<boolean>> = {};
  /** Validity of all checked inputs of the page. An input that is removed from the page is removed here, too. */
  readonly validationObservables: ObservableArray<Observable<boolean>> = observableArray();
  readonly allValid = computed(() => this.validationObservables().every((isValid) => isValid()));

  private readonly members = {
    allowNext: observable<() => unknown>(() => true),
    settingsName: observable(''),
    stepParams: observable<Record<string, unknown>>(),
  };

  /** A function that returns whether "next" is allowed at this moment. */
  get allowNext(): () => unknown {
    return this.members.allowNext();
  }
  set allowNext(isAllowed) {
    this.members.allowNext(isAllowed);
  }

  /** The path of the page's settings, below the settings of its module. */
  get settingsName(): string {
    return this.members.settingsName();
  }
  set settingsName(path) {
    this.members.settingsName(path);
  }

  /** The view parameters of the step's current run. */
  get stepParams(): Record<string, unknown> | undefined {
    return this.members.stepParams();
  }
  set stepParams(params) {
    this.members.stepParams(params);
  }
}
