/** A file that the build takes in as a text. */
declare module '*?raw' {
  const text: string;
  export default text;
}
