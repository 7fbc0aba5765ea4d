import type SecondaryHeader from './index.gts';

export interface Link {
  name: string;
  tooltip: string;
  icon: string;
  /** While active or hovered; the colour of the same feature on the room screen. */
  accent: string;
  shown: boolean;
  disabled: boolean;
  active: boolean;
  badge?: boolean;
  /** Without one the feature's own screen is yet to come, and the link with it. */
  action?: () => unknown;
}

/** From one of the room's features straight to another, in this order. */
export function linksOf(header: SecondaryHeader): Link[] {
  const { activeRoute, applet, currentUser, platform, socket, t } = header;
  const { notVideoableOrWidgetable } = socket;
  const sharesMessages = currentUser.enableShareMessage && socket.hasShareMessageFeature;
  const pollAlive = socket.instantPoll !== null;
  const isWellbeing = pollAlive && socket.ownInstantPoll?.questions?.[0]?.type === 'emoji';
  const hasPolls = currentUser.isPresenter && currentUser.enableFeedback;
  const { hasPlayContent } = platform;

  return [
    {
      name: 'home',
      tooltip: t('secondary_header.home_tooltip'),
      icon: 'home',
      accent: '#1171e9',
      shown: true,
      disabled: false,
      active: false,
      action: header.transitionToRoom,
    },
    {
      name: 'direct-video',
      tooltip: t('secondary_header.play_video_tooltip_icu', { hasPlayContent }),
      icon: hasPlayContent ? 'play-content' : 'play-video',
      accent: '#be4b8a',
      shown: currentUser.enableVideoDirect || socket.canPlayLocalFiles,
      disabled: notVideoableOrWidgetable,
      active: activeRoute === 'direct-video',
    },
    {
      name: 'whiteboard',
      tooltip: t('secondary_header.whiteboard_tooltip'),
      icon: 'pencil',
      accent: '#576e92',
      shown: currentUser.enableWhiteboard,
      disabled: applet.whiteboardRoomButtonDisabled,
      active: activeRoute === 'whiteboard',
    },
    {
      name: 'give-control',
      tooltip: t('secondary_header.give_control_tooltip'),
      icon: 'give-control',
      accent: '#1aa297',
      shown: socket.giveControlEnabled && currentUser.isPresenter,
      disabled: false,
      active: activeRoute === 'give-control',
      badge: socket.controlRequests > 0 && activeRoute !== 'give-control',
      action: () => header.transitionToRoomRoute('give-control'),
    },
    {
      name: 'clocks',
      tooltip: t('secondary_header.clock_timer_tooltip'),
      icon: 'clocks-timers',
      accent: '#6e50b9',
      shown: currentUser.enableClocks && socket.hasClocksFeature,
      disabled: socket.notInControl,
      active: activeRoute === 'clocks',
    },
    {
      name: 'screenshot',
      tooltip: t('secondary_header.screenshot_tooltip'),
      icon: 'screenshot',
      accent: '#6e50b9',
      shown: currentUser.enableScreenshotAndAnnotate,
      disabled: socket.screenshotAvailable === 0,
      active: false,
    },
    {
      name: 'share-message',
      tooltip: t('secondary_header.message_tooltip'),
      icon: 'message',
      accent: '#226286',
      shown: sharesMessages,
      disabled: notVideoableOrWidgetable,
      active: activeRoute === 'share-message',
      badge: socket.sharedMessage !== null,
    },
    {
      name: 'share-link',
      tooltip: t('secondary_header.link_tooltip'),
      icon: 'link',
      accent: '#be4b8a',
      shown: !sharesMessages && currentUser.enableShareLink,
      disabled: notVideoableOrWidgetable,
      active: activeRoute === 'share-link',
      badge: socket.sharedLink !== null,
    },
    {
      name: 'student-assessment',
      tooltip: t('secondary_header.assessment_tooltip'),
      icon: 'assessment',
      accent: '#6662f4',
      shown: hasPolls,
      disabled: isWellbeing,
      active: activeRoute === 'student-assessment',
    },
    {
      name: 'student-polling',
      tooltip: t('secondary_header.poll_tooltip'),
      icon: 'polls',
      accent: '#2d8069',
      shown: hasPolls,
      disabled: pollAlive && !isWellbeing,
      active: activeRoute === 'student-polling',
    },
    {
      name: 'wellness',
      tooltip: t('secondary_header.wellness_tooltip'),
      icon: 'wellness',
      accent: '#4674be',
      shown: currentUser.enableWellness,
      disabled: notVideoableOrWidgetable,
      active: false,
    },
    {
      name: 'applets',
      tooltip: t('secondary_header.applets_tooltip'),
      icon: 'star',
      accent: '#be6f5a',
      shown: applet.showApplets,
      disabled: applet.appletsDisabled,
      active: activeRoute === 'applets' && !applet.appletsDisabled,
    },
    {
      name: 'live-captions',
      tooltip: applet.liveCaptionsAppletName,
      icon: 'live-captions',
      accent: '#7d14ff',
      shown: applet.showLiveCaptions,
      disabled: applet.liveCaptionsDisabled,
      active: false,
    },
  ];
}
