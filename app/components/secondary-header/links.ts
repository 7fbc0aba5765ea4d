/*
 * Builds the links with which the user moves between the features of a room. `linksOf` reads the
 * services and the current route from the header, derives the flags that several links share, and
 * returns the whole list, in which hidden links are present with `shown` false. Links that have an
 * action hand the work back to the header. The values are a snapshot, so the list has to be built
 * again when the state or the route changes.
 */
import type SecondaryHeader from './index.gts';

/**
 * The conditions are written separately from those of the room screen's buttons and differ for
 * some features, so a change to one list doesn't carry over to the other.
 */
export interface Link {
  name: string;
  tooltip: string;
  icon: string;
  /** While active or hovered; the colour of the same feature on the room screen. */
  accent: string;
  shown: boolean;
  disabled: boolean;
  /**
   * Where a link can be active, its `name` equals the route name that `activeRoute` is compared
   * with. Home, screenshot, wellness and live captions are never active, and applets stops being
   * active on its own route once applets are disabled.
   */
  active: boolean;
  badge?: boolean;
  /** Without one the feature's own screen is yet to come, and the link with it. */
  action?: () => unknown;
}

/** From one of the room's features straight to another, in this order. */
export function linksOf(header: SecondaryHeader): Link[] {
  // `t` is taken off the header and called on its own below, so it must not depend on its `this`.
  const { activeRoute, applet, currentUser, platform, socket, t } = header;
  const { notVideoableOrWidgetable } = socket;
  const sharesMessages = currentUser.enableShareMessage && socket.hasShareMessageFeature;
  const pollAlive = socket.instantPoll !== null;
  // `pollAlive` comes first, so an own poll that is still there doesn't count once `instantPoll`
  // is null. With an 'emoji' poll the assessment link is disabled and the polling link stays
  // usable; with another poll it is the other way round. Without a poll neither is disabled.
  const isWellbeing = pollAlive && socket.ownInstantPoll?.questions?.[0]?.type === 'emoji';
  // Unlike the matching buttons of the room screen, this doesn't ask whether the platform is
  // mobile.
  const hasPolls = currentUser.isPresenter && currentUser.enableFeedback;
  // Chooses the icon and also goes into the tooltip as a parameter, so one text key serves both
  // cases.
  const { hasPlayContent } = platform;

  return [
    {
      name: 'home',
      tooltip: t('secondary_header.home_tooltip'),
      icon: 'home',
      accent: 'var(--cobalt)',
      shown: true,
      disabled: false,
      active: false,
      action: header.transitionToRoom,
    },
    {
      name: 'direct-video',
      tooltip: t('secondary_header.play_video_tooltip_icu', { hasPlayContent }),
      icon: hasPlayContent ? 'play-content' : 'play-video',
      accent: 'var(--content)',
      shown: currentUser.enableVideoDirect || socket.canPlayLocalFiles,
      disabled: notVideoableOrWidgetable,
      active: activeRoute === 'direct-video',
    },
    {
      name: 'whiteboard',
      tooltip: t('secondary_header.whiteboard_tooltip'),
      icon: 'pencil',
      accent: 'var(--whiteboard)',
      shown: currentUser.enableWhiteboard,
      disabled: applet.whiteboardRoomButtonDisabled,
      active: activeRoute === 'whiteboard',
    },
    {
      name: 'give-control',
      tooltip: t('secondary_header.give_control_tooltip'),
      icon: 'give-control',
      accent: 'var(--control)',
      shown: socket.giveControlEnabled && currentUser.isPresenter,
      disabled: false,
      active: activeRoute === 'give-control',
      badge: socket.controlRequests > 0 && activeRoute !== 'give-control',
      // The badge above disappears on the route that this opens: with 2 requests it shows on
      // 'whiteboard', but not on 'give-control'.
      action: () => header.transitionToRoomRoute('give-control'),
    },
    {
      name: 'clocks',
      tooltip: t('secondary_header.clock_timer_tooltip'),
      icon: 'clocks-timers',
      accent: 'var(--clocks)',
      shown: currentUser.enableClocks && socket.hasClocksFeature,
      disabled: socket.notInControl,
      active: activeRoute === 'clocks',
    },
    {
      name: 'screenshot',
      tooltip: t('secondary_header.screenshot_tooltip'),
      icon: 'screenshot',
      accent: 'var(--screenshot)',
      shown: currentUser.enableScreenshotAndAnnotate,
      disabled: socket.screenshotAvailable === 0,
      active: false,
    },
    {
      name: 'share-message',
      tooltip: t('secondary_header.message_tooltip'),
      icon: 'message',
      accent: 'var(--message)',
      shown: sharesMessages,
      disabled: notVideoableOrWidgetable,
      active: activeRoute === 'share-message',
      badge: socket.sharedMessage !== null,
    },
    {
      name: 'share-link',
      tooltip: t('secondary_header.link_tooltip'),
      icon: 'link',
      accent: 'var(--share-link)',
      shown: !sharesMessages && currentUser.enableShareLink,
      disabled: notVideoableOrWidgetable,
      active: activeRoute === 'share-link',
      badge: socket.sharedLink !== null,
    },
    {
      name: 'student-assessment',
      tooltip: t('secondary_header.assessment_tooltip'),
      icon: 'assessment',
      accent: 'var(--assessment)',
      shown: hasPolls,
      disabled: isWellbeing,
      active: activeRoute === 'student-assessment',
    },
    {
      name: 'student-polling',
      tooltip: t('secondary_header.poll_tooltip'),
      icon: 'polls',
      accent: 'var(--polls)',
      shown: hasPolls,
      disabled: pollAlive && !isWellbeing,
      active: activeRoute === 'student-polling',
    },
    {
      name: 'wellness',
      tooltip: t('secondary_header.wellness_tooltip'),
      icon: 'wellness',
      accent: 'var(--wellness)',
      shown: currentUser.enableWellness,
      disabled: notVideoableOrWidgetable,
      active: false,
    },
    {
      name: 'applets',
      tooltip: t('secondary_header.applets_tooltip'),
      icon: 'star',
      accent: 'var(--applets)',
      shown: applet.showApplets,
      disabled: applet.appletsDisabled,
      active: activeRoute === 'applets' && !applet.appletsDisabled,
    },
    {
      name: 'live-captions',
      tooltip: applet.liveCaptionsAppletName,
      icon: 'live-captions',
      accent: 'var(--captions)',
      shown: applet.showLiveCaptions,
      disabled: applet.liveCaptionsDisabled,
      active: false,
    },
  ];
}
