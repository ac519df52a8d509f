/** Template paths by the key that an include names as ":key". */
export type Includes = Record<string, string>;

/** A page, as its view step drives it. */
export interface View {
  includes: Includes;
  /** Builds and binds the page; false when its template is not found. */
  load(): boolean;
  /** Makes it the top page. */
  show(): void;
  isTopMost(): boolean;
  destroy(): void;
}
