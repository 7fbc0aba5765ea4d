import type Owner from '@ember/owner';
import { service } from '@ember/service';
import DuruService from '../../lib/bases/duru-service.ts';
import type SessionService from '../session/index.ts';

type Key = `enable_${string}` | 'chrome_streaming_allow_1080p';
type Default = boolean | 'unless corporate';

/**
 * Features that an organisation can switch on and off: the key in the organisation's record, and the default when
 * the record lacks the key.
 */
const SWITCHES = {
  enableAccessMode: ['enable_access_mode', true],
  enableAsknicely: ['enable_asknicely', false],
  enableBluetooth: ['enable_bluetooth', true],
  enableChrome1080p: ['chrome_streaming_allow_1080p', false],
  enableClassroomStreamAll: ['enable_classroom_stream_all', true],
  enableClocks: ['enable_clocks', false],
  enableContentStreams: ['enable_content_streams', false],
  enableDeviceAlerts: ['enable_device_alerts', false],
  enableEmergencyTextAnnouncements: ['enable_emergency_text_announcements', false],
  enableExtensionBanner: ['enable_extension_banner', true],
  enableFeedback: ['enable_feedback', false],
  enableLocationBasedManagementClient: ['enable_location_based_management_client', false],
  enableLogoutOnUnauthorized: ['enable_logout_on_unauthorized', false],
  enableMacCmdQOverride: ['enable_mac_cmd_q_override', false],
  enableMessages: ['enable_messages', false],
  enableMovieMode: ['enable_movie_mode', true],
  enableOnboarding: ['enable_onboarding', false],
  enablePresenterGuestCreation: ['enable_presenter_guest_creation', true],
  enablePrivacyMode: ['enable_privacy_mode', true],
  enableProxyPassthrough: ['enable_proxy_passthrough', false],
  enablePwaBanner: ['enable_pwa_banner', true],
  enableQuadrants: ['enable_quadrants', true],
  enableRoomCombinations: ['enable_room_combinations', false],
  enableRoomMute: ['enable_room_mute', false],
  enableScreenshotAndAnnotate: ['enable_screenshot_and_annotate', true],
  enableShareCamera: ['enable_share_camera', true],
  enableShareLink: ['enable_share_link', 'unless corporate'],
  enableShareMessage: ['enable_share_message', 'unless corporate'],
  enableShareScreenTimer: ['enable_share_screen_timer', true],
  enableShareWindow: ['enable_share_window', true],
  enableStreamFreeze: ['enable_stream_freeze', true],
  enableStreamSmoothness: ['enable_stream_smoothness', true],
  enableStreamStats: ['enable_stream_stats', false],
  enableTechnicalSupport: ['enable_technical_support', true],
  enableUsbPassthrough: ['enable_usb_passthrough', false],
  enableVideoDirect: ['enable_video_direct', true],
  enableWellness: ['enable_wellness', false],
  enableWhiteboard: ['enable_whiteboard', true],
} as const satisfies Record<string, [Key, Default]>;

/** Has a getter for each feature in `SWITCHES`, such as `currentUser.enableClocks`. */
class FeatureSwitches extends DuruService {
  @service declare session: SessionService;

  static {
    for (const [name, [key, standard]] of Object.entries<[Key, Default]>(SWITCHES)) {
      Object.defineProperty(this.prototype, name, {
        configurable: true,
        get(this: FeatureSwitches) {
          const otherwise = standard === 'unless corporate' ? !this.isCorporate : standard;
          return this.featureEnabled(key, otherwise);
        },
      });
    }
  }

  get isCorporate() {
    return this.session.read('organisation')?.market === 'corporate';
  }

  /** A null in the organisation's record means off. The default holds only if the record or its key is missing. */
  featureEnabled(key: Key, otherwise = true) {
    const organisation = this.session.read('organisation');
    return organisation && key in organisation ? Boolean(organisation[key]) : otherwise;
  }
}

type Switches = { readonly [Name in keyof typeof SWITCHES]: boolean };

export default FeatureSwitches as unknown as new (owner: Owner) => FeatureSwitches & Switches;
