export interface EngineVersion {
  major: number;
  minor: number;
  build: number;
  patch: number;
}

/** Returns the version of the web view's engine, or null if the web view does not report it. */
export function getChromiumVersion(): EngineVersion | null {
  const match = /\bChrom(?:e|ium)\/(\d+)\.(\d+)\.(\d+)\.(\d+)(?![.\d])/.exec(navigator.userAgent);
  if (!match) return null;
  const [major, minor, build, patch] = match.slice(1).map(Number);
  return { major, minor, build, patch };
}
