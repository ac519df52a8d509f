/** A file that the build includes as a text. */
declare module '*?raw' {
  const text: string;
  export default text;
}
