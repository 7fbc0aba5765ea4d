/** What the client sees of the packaged browser application. Each call crosses the bridge as JSON. */
export interface PackagedAppFace {
  shell: 'chrome';
}
