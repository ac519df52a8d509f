/** A picture that the build takes in as a data URL. */
declare module '*.png?inline' {
  const dataUrl: string;
  export default dataUrl;
}
