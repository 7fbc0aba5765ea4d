/*
 * Checks which abilities the platform service derives from a device. Small builders describe
 * devices by the state of the platform, the screen, the streaming method and the desktop host.
 * Each row of the table pairs a device with the members it should have, and a loop writes the
 * device into a fresh platform service before reading those members. The last test shows that a
 * stored layout takes precedence over the device.
 */
import { setupTest } from 'ember-qunit';
import { module, test } from 'qunit';
import type Capabilities from 'duru/services/platform/capabilities';
import type PlatformService from 'duru/services/platform/index';
import type { Host } from 'duru/services/platform/host/index';
import { readUserAgent } from 'duru/services/platform/user-agent.ts';
import type StreamService from 'duru/services/stream/index';

/**
 * What a test puts in place of the real environment. Whatever is left out falls back in the loop
 * below to a screen of 1920 by 1080 and sharing by WebRTC, while state and desktop then stay as
 * the service has them.
 */
interface Device {
  state?: Partial<PlatformService>;
  screen?: [width: number, height: number];
  method?: StreamService['streamingMethod'];
  desktop?: Pick<Host, 'computer' | 'packaged'>;
}

const computer = { architecture: 'x64', environment: {} };
/**
 * The numbers are the internal version of Windows, not its trade name: 6.1 is Windows 7, 6.3 is
 * Windows 8.1, and Windows 11 still calls itself 10.0 with a build from 22000 on. A call with one
 * number gives a list of one, so the code under test has to cope with missing parts.
 */
const windows = (...osVersion: number[]): Device => ({
  state: { wrapper: 'electron', platform: 'windows', osVersion },
  desktop: { computer, packaged: true },
  method: 'native',
});
/**
 * The architecture goes into a copy, as the computer object is shared with the Windows devices.
 */
const mac = (major: number, architecture = 'arm64'): Device => ({
  state: { wrapper: 'electron', platform: 'mac', osVersion: [major, 0, 0, 0] },
  desktop: { computer: { ...computer, architecture }, packaged: true },
  method: 'native',
});
const iphone = (iosModel: string): Device => ({
  state: { wrapper: 'capacitor', platform: 'ios', iosType: 'iphone', iosModel, osVersion: [17, 0, 0, 0] },
  method: 'airplay',
});
/**
 * The minor version is fixed at 2, so ipad(12) is 12.2, the version for which the table expects
 * the control centre at the top right, and ipad(11) is 11.2.
 */
const ipad = (major: number): Device => ({
  state: { wrapper: 'capacitor', platform: 'ios', iosType: 'ipad', iosModel: 'iPad13,4', osVersion: [major, 2, 0, 0] },
  method: 'airplay',
});
/**
 * Nothing but the screen tells a phone from a tablet here: a width of 720 counts as a phone, one
 * of 800 as a tablet.
 */
const android = (...screen: [number, number]): Device => ({
  state: { wrapper: 'capacitor', platform: 'android' },
  screen,
});
const chromebook = (major: number): Device => ({
  state: { wrapper: 'chrome', platform: 'chrome', chromebookArch: 'x86_64', osVersion: [major, 0, 0, 0] },
});
const browser: Device = {};

/**
 * A row names just the members it is about; the others go unchecked.
 */
type Expected = Omit<Partial<Capabilities>, 'toString'>;

/**
 * Many rows come in pairs on either side of a limit, so a moved limit shows up in one of them. The
 * iPhone SE, iPhone12,8, has a higher model number than iPhone10,3 but no control centre at the
 * top right, so comparing numbers is not enough. On ARM a 32-bit process sees its own x86 in
 * PROCESSOR_ARCHITECTURE, and Windows gives the real architecture in PROCESSOR_ARCHITEW6432. The
 * Chromebook rows show faults that come and go: audio drift at version 75 but not 85, the pause
 * fault the other way round.
 */
const cases: [device: string, device: Device, expected: Expected][] = [
  [
    'a plain browser page',
    browser,
    {
      isPackaged: false,
      isMobile: false,
      streamType: 'webrtc',
      hasAutomaticShare: false,
      hasBroadcast: false,
      hasBoxSetup: false,
      supportsDeviceAlerts: true,
      hasPermissionsToShare: true,
    },
  ],
  [
    'a browser page on an iPhone',
    {
      state: readUserAgent(
        'Mozilla/5.0 (iPhone; CPU iPhone OS 17_1 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/17.1 Mobile/15E148 Safari/604.1',
      ),
    },
    { blocksThirdPartyCookies: true },
  ],
  [
    'an Android phone',
    android(720, 1280),
    { isPhone: true, isMobile: true, hasAutomaticShare: false, supportsDeviceAlerts: false, hasToolbar: false },
  ],
  ['an Android tablet', android(800, 1280), { isPhone: false, isMobile: false, hasBoxSetup: true }],
  [
    'an iPhone with the control centre at the top',
    iphone('iPhone10,3'),
    { isPhone: true, hasTopRightControlCentre: true, hasNewAirPlayTerminology: true },
  ],
  ['an iPhone with the control centre at the bottom', iphone('iPhone10,4'), { hasTopRightControlCentre: false }],
  ['an iPhone SE', iphone('iPhone12,8'), { hasTopRightControlCentre: false }],
  [
    'an iPad on iOS 11',
    ipad(11),
    { isPhone: false, hasTopRightControlCentre: false, hasNewAirPlayTerminology: false, hasOfflineMode: true },
  ],
  ['an iPad on iOS 12.2', ipad(12), { hasTopRightControlCentre: true, hasNewAirPlayTerminology: true }],
  ['Windows 7', windows(6, 1, 7601, 0), { isWindows7: true, isWindows8Plus: false }],
  ['Windows 8.1', windows(6, 3, 0, 0), { isWindows7: false, isWindows8Plus: true }],
  [
    'Windows 11',
    windows(10, 0, 22000, 0),
    {
      isWindows8Plus: true,
      isWindowsArm: false,
      isPackaged: true,
      streamType: 'opus-split',
      hasProfiling: true,
      hasAutomaticShare: true,
      extendModuleUnsupported: false,
    },
  ],
  [
    'Windows that shares by WebRTC',
    { ...windows(10), method: 'webrtc' },
    { hasAutomaticShare: true, hasProfiling: false },
  ],
  [
    'Windows on ARM',
    {
      ...windows(10),
      desktop: {
        computer: { ...computer, environment: { PROCESSOR_ARCHITECTURE: 'x86', PROCESSOR_ARCHITEW6432: 'Arm64' } },
        packaged: true,
      },
    },
    { isWindowsArm: true },
  ],
  [
    'macOS 13',
    mac(13),
    {
      extendModuleUnsupported: true,
      requiresLocalNetworkPermissions: false,
      isMacDesktopX86: false,
      hasPermissionsToShare: false,
    },
  ],
  [
    'macOS 15',
    mac(15),
    { extendModuleUnsupported: false, nativeStreamingExtendUnupported: false, requiresLocalNetworkPermissions: true },
  ],
  ['macOS 14 on Intel', mac(14, 'x64'), { isMacDesktopX86: true, nativeStreamingExtendUnupported: true }],
  [
    'macOS that shares by AirPlay',
    { ...mac(14), method: 'airplay' },
    { hasPermissionsToShare: true, hasPermissionsToTouch: false, streamType: 'airplay' },
  ],
  [
    'a Chromebook, version 75',
    chromebook(75),
    {
      isPackaged: true,
      hasAutomaticShare: false,
      hasChromebookAudioDriftBug: true,
      hasChromebookAudioPauseBug: false,
      hasChromebookAudioTimestampBug: false,
    },
  ],
  [
    'a Chromebook, version 85',
    chromebook(85),
    {
      hasChromebookAudioDriftBug: false,
      hasChromebookAudioPauseBug: true,
      hasChromebookAudioTimestampBug: true,
      chromeOSNaclDisabled: false,
    },
  ],
  ['a Chromebook, version 123', chromebook(123), { chromeOSNaclDisabled: true }],
];

module('What a device allows', function (hooks) {
  setupTest(hooks);
  hooks.afterEach(() => {
    // The browser keeps width and height on the prototype of screen. Deleting the own properties
    // that a test has defined brings the real values back, which matters because screen is shared
    // by the whole page, unlike the services, which are new for each test.
    Reflect.deleteProperty(screen, 'width');
    Reflect.deleteProperty(screen, 'height');
  });

  for (const [name, { state, screen: size = [1920, 1080], method = 'webrtc', desktop }, expected] of cases) {
    test(name, function (assert) {
      const platform = this.owner.lookup('service:platform') as PlatformService;
      // Object.assign skips an undefined source, so a device without state, or further down
      // without desktop, changes nothing.
      Object.assign(platform, state);
      // Defining the property puts a fixed value on this one stream object, however its class
      // provides the member.
      Object.defineProperty(platform.stream, 'streamingMethod', { value: method });
      Object.assign(platform.host, desktop);
      // Without configurable the properties could be neither deleted after the test nor defined
      // again for the next one.
      Object.defineProperties(screen, {
        width: { configurable: true, value: size[0] },
        height: { configurable: true, value: size[1] },
      });
      // The members are read after the whole device is in place, and only those that the row
      // names, so both sides of the comparison have the same keys.
      const actual = Object.keys(expected).map((member) => [member, platform[member as keyof Capabilities]]);
      assert.deepEqual(Object.fromEntries(actual), expected);
    });
  }

  test('a forced layout outdoes the device', async function (assert) {
    const platform = this.owner.lookup('service:platform') as PlatformService;
    await platform.storage.write('force_layout', 'mobile');
    assert.true(platform.isMobile);
    // The layout is forced against the device both times: mobile on a plain browser, then desktop
    // on an iPhone. Once the choice is removed, the iPhone counts as mobile again.
    Object.assign(platform, iphone('iPhone14,2').state);
    await platform.storage.write('force_layout', 'desktop');
    assert.false(platform.isMobile);
    await platform.storage.write('force_layout', undefined);
    assert.true(platform.isMobile);
  });
});
