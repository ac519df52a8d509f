/**
 * The functions that view models offer to templates and settings as `util`. Other code imports the files themselves.
 */
export * from './base64';
export * from './changes';
export * from './deepEquals';
export * from './elementDistance';
export * from './ignoreError';
export * from './intersectObj';
export * from './numbers';
export * from './objectPath';
export * from './parseText';
export * from './pictures';
export * from './promiseHolder';
export * from './text';
export * from './webView';
