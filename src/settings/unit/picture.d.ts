/** A picture that the build includes as a data URL. */
declare module '*.png?inline' {
  const dataUrl: string;
  export default dataUrl;
}
