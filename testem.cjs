// Three variables can be set: CHROMIUM is the browser's program (if it isn't on the PATH), DURU_DIST is the folder of
// the test build, and DURU_TESTS is a part of the tests' names.
module.exports = {
  test_page: `tests/index.html?hidepassed&filter=${encodeURIComponent(process.env.DURU_TESTS || '')}`,
  cwd: process.env.DURU_DIST || 'dist',
  port: 0,
  disable_watching: true,
  tap_quiet_logs: true,
  launch_in_ci: ['Chromium'],
  browser_start_timeout: 60,
  browser_paths: { Chromium: process.env.CHROMIUM || 'chromium' },
  browser_args: {
    Chromium: {
      ci: [
        process.getuid?.() === 0 ? '--no-sandbox' : null, // root can't start the browser otherwise
        '--headless',
        '--disable-gpu',
        '--disable-dev-shm-usage',
        '--mute-audio',
        '--window-size=1440,900',
        '--disable-background-networking',
        '--disable-component-update',
        '--disable-sync',
        '--remote-debugging-port=0',
      ].filter(Boolean),
    },
  },
};
