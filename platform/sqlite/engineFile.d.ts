/** The address of a file that the build puts next to the script. */
declare module '*.wasm?url' {
  const address: string;
  export default address;
}
