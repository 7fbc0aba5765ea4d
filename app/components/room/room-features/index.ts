import type DuruComponent from '../../../lib/bases/duru-component.ts';

/** Any component of the client, whatever its arguments. The room's features get the client's services from it. */
export type Place = Pick<DuruComponent, Exclude<keyof DuruComponent & string, 'args'>>;

/** The feature's button on the room's own screen. */
interface Button {
  label: string;
  /**
   * The button's accessible name, if it isn't the label. It is always English, so that other programs find the button.
   */
  ariaLabel?: string;
  disabled: boolean;
  badge?: string;
  featureNew?: boolean;
  /**
   * A link on a web page can open the client and make it press buttons. The client finds this button by this value,
   * which is in the button's attribute `data-duru-link`.
   */
  link?: string;
  /** Keeps the button's normal size on phones and in narrow windows, where the other buttons are smaller. */
  fixedSize?: boolean;
  /** On phones and in narrow windows, puts each word of the label on its own line. */
  forceWrap?: boolean;
}

/** The feature's round button in the header of the features' screens. */
interface RoundButton {
  label: string;
  disabled: boolean;
  /** Is true while the feature is open. Without a value, it counts as open while its screen is the current one. */
  active?: boolean;
  badge?: boolean;
  /** Puts this button after the buttons of all other features. */
  last?: boolean;
}

export interface Feature {
  name: string;
  icon: string;
  colour: string;
  /** Is true if this user may use the feature in this room at all. */
  shown: boolean;
  /** The screen that the feature opens: the last part of the route's name, then the route's parameters. */
  screen?: [name: string, ...segments: string[]];
  button?: Button;
  roundButton?: RoundButton;
}

const PENDING_LIMIT = 9;

const countOf = (pending: number) => (pending > PENDING_LIMIT ? `${PENDING_LIMIT}+` : String(pending || ''));

/** Returns the features that this user may use in this room, in the order of the room's buttons. */
export function featuresOf({
  applet,
  currentUser,
  features: available,
  platform,
  router,
  socket,
  storage,
  stream,
  t,
}: Place) {
  const { isPresenter } = currentUser;
  const { canShare, isSharingCamera, isSharingScreen, notInControl, notVideoableOrWidgetable } = socket;
  const { hasPlayContent } = platform;
  const cannotShare = !isSharingScreen && !isSharingCamera && !canShare;

  // The first boxes play no queue, only the video library of another company.
  const hasLibrary = currentUser.hasClickview || socket.room?.cia_override === true;
  const playsContent = socket.hasVideoQueuesFeature || hasLibrary;

  const asksClass = isPresenter && currentUser.enableFeedback && socket.hasInstantPollFeature;
  // The first question tells whether students answer by emojis or in an assessment. A colleague's question disables
  // neither button: it may be forgotten, and only the screens behind them offer to end it.
  const isWellbeing = socket.ownInstantPoll?.questions?.[0]?.type === 'emoji';
  const isAssessment = socket.ownInstantPoll !== null && !isWellbeing;

  const route = router.currentRoute;
  const showsWellness = route?.localName === 'direct-video' && route.params?.type === 'headspace';

  const features: Feature[] = [
    {
      name: 'share-screen',
      icon: 'screen-share',
      colour: 'var(--share)',
      shown: true,
      button: {
        label: t('route_room_main.share_screen_button'),
        ariaLabel: 'Share Screen',
        disabled: !isSharingCamera && stream.streamer?.source.kind !== 'window' && !canShare,
        link: 'shareButton',
        forceWrap: true,
      },
    },
    {
      name: 'share-window',
      icon: 'share-window',
      colour: 'var(--share-more)',
      shown: currentUser.hasShareWindow,
      button: {
        label: t('route_room_main.share_window_button'),
        ariaLabel: 'Share Window',
        disabled: cannotShare,
        featureNew: storage.isShareWindowNewFeature,
        link: 'shareButton',
        forceWrap: true,
      },
    },
    {
      name: 'share-camera',
      icon: 'share-camera',
      colour: 'var(--share-more)',
      shown: currentUser.hasShareCamera,
      button: {
        label: t('route_room_main.share_camera_button'),
        ariaLabel: 'Share Camera',
        disabled: cannotShare,
        featureNew: storage.isShareCameraNewFeature,
        link: 'shareButton',
        forceWrap: true,
      },
    },
    {
      name: 'content',
      icon: hasPlayContent ? 'play-content' : 'play-video',
      colour: 'var(--content)',
      shown: playsContent && (currentUser.enableVideoDirect || socket.canPlayLocalFiles),
      screen: ['direct-video', 'normal'],
      button: {
        label: t(hasPlayContent ? 'route_room_main.play_content_button' : 'route_room_main.play_video_button'),
        disabled: notVideoableOrWidgetable,
        link: 'videoDirectButton',
        forceWrap: true,
      },
      roundButton: {
        label: t('secondary_header.play_video_tooltip_icu', { hasPlayContent }),
        disabled: notVideoableOrWidgetable,
        active: route?.localName === 'direct-video' && !showsWellness,
      },
    },
    {
      name: 'whiteboard',
      icon: 'pencil',
      colour: 'var(--whiteboard)',
      shown: currentUser.enableWhiteboard,
      screen: ['whiteboard', router.currentRouteName ?? 'home.rooms.room.index', 'whiteboard'],
      button: {
        label: t('route_room_main.whiteboard_button'),
        disabled: applet.whiteboardRoomButtonDisabled,
        featureNew: applet.canUseWhiteboard,
      },
      roundButton: { label: t('secondary_header.whiteboard_tooltip'), disabled: applet.whiteboardRoomButtonDisabled },
    },
    {
      name: 'give-control',
      icon: 'give-control',
      colour: 'var(--control)',
      shown: socket.giveControlEnabled && isPresenter,
      screen: ['give-control'],
      button: {
        label: t('route_room_main.give_student_control_button'),
        disabled: false,
        badge: countOf(socket.controlRequests),
      },
      roundButton: {
        label: t('secondary_header.give_control_tooltip'),
        disabled: false,
        badge: socket.controlRequests > 0 && route?.localName !== 'give-control',
      },
    },
    {
      name: 'control',
      icon: 'give-control',
      colour: 'var(--control)',
      shown: socket.giveControlEnabled && socket.hasControlFeature && !isPresenter,
      button: {
        label: socket.requestingControl
          ? t('route_room_main.cancel_control_request_button')
          : socket.inControl
            ? t('route_room_main.stop_control_button')
            : t('route_room_main.request_control_button'),
        disabled: false,
        forceWrap: !socket.requestingControl && !socket.inControl,
      },
    },
    {
      name: 'classroom-stream',
      icon: 'livestream',
      colour: 'var(--share-more)',
      shown: socket.hasClassroomStreamFeature && !isPresenter,
      screen: ['classroom-stream'],
      button: { label: t('route_room_main.classroom_stream_button'), disabled: !socket.livestreamPermitted },
    },
    {
      name: 'clocks',
      icon: 'clocks-timers',
      colour: 'var(--clocks)',
      shown: currentUser.enableClocks && socket.hasClocksFeature,
      screen: ['clocks'],
      button: { label: t('route_room_main.clocks_timers_button'), disabled: notVideoableOrWidgetable },
      roundButton: { label: t('secondary_header.clock_timer_tooltip'), disabled: notInControl },
    },
    {
      name: 'live-captions',
      icon: 'live-captions',
      colour: 'var(--captions)',
      shown: applet.showLiveCaptions,
      button: { label: applet.liveCaptionsAppletName, disabled: applet.liveCaptionsDisabled, fixedSize: true },
      roundButton: {
        label: applet.liveCaptionsAppletName,
        disabled: applet.liveCaptionsDisabled,
        active: route?.localName === 'applets' && !applet.liveCaptionsDisabled && applet.isLiveCaptionsRunning,
        last: true,
      },
    },
    {
      name: 'screenshot',
      icon: 'screenshot',
      colour: 'var(--screenshot)',
      shown: currentUser.enableScreenshotAndAnnotate,
      button: {
        label: t('route_room_main.screenshot_button'),
        ariaLabel: 'Screenshot',
        disabled: socket.screenshotAvailable === 0,
      },
      roundButton: { label: t('secondary_header.screenshot_tooltip'), disabled: socket.screenshotAvailable === 0 },
    },
    {
      name: 'share-message',
      icon: 'message',
      colour: 'var(--message)',
      shown: available.hasShareMessage,
      screen: ['share-message'],
      button: {
        label: t('route_room_main.message_class_button'),
        disabled: notInControl && !socket.sharedMessage,
        badge: socket.sharedMessage ? '1' : undefined,
        link: 'shareMessageButton',
        forceWrap: true,
      },
      roundButton: {
        label: t('secondary_header.message_tooltip'),
        disabled: notVideoableOrWidgetable,
        badge: socket.sharedMessage !== null,
      },
    },
    {
      name: 'share-link',
      icon: 'link',
      colour: 'var(--share-link)',
      shown: available.hasShareLink,
      screen: ['share-link'],
      button: {
        label: t('route_room_main.share_link_button'),
        disabled: notInControl && !socket.sharedLink,
        badge: socket.sharedLink?.link ? '1' : undefined,
        link: 'shareLinkButton',
      },
      roundButton: {
        label: t('secondary_header.link_tooltip'),
        disabled: notVideoableOrWidgetable,
        badge: socket.sharedLink !== null,
      },
    },
    {
      name: 'assessment',
      icon: 'assessment',
      colour: 'var(--assessment)',
      shown: asksClass,
      screen: ['student-assessment'],
      button: platform.isMobile
        ? undefined
        : { label: t('route_room_main.assessment_button'), disabled: isWellbeing, fixedSize: true },
      roundButton: { label: t('secondary_header.assessment_tooltip'), disabled: isWellbeing },
    },
    {
      name: 'polls',
      icon: 'polls',
      colour: 'var(--polls)',
      shown: asksClass,
      screen: ['student-polling'],
      button: platform.isMobile
        ? undefined
        : { label: t('route_room_main.polls_button'), disabled: isAssessment, fixedSize: true },
      roundButton: { label: t('secondary_header.poll_tooltip'), disabled: isAssessment },
    },
    {
      name: 'wellness',
      icon: 'wellness',
      colour: 'var(--wellness)',
      shown: currentUser.enableWellness && socket.hasVideoQueuesFeature,
      screen: ['direct-video', 'headspace'],
      button: { label: t('route_room_main.wellness_button'), disabled: notVideoableOrWidgetable },
      roundButton: {
        label: t('secondary_header.wellness_tooltip'),
        disabled: notVideoableOrWidgetable,
        active: showsWellness,
      },
    },
    {
      name: 'applets',
      icon: 'star',
      colour: 'var(--applets)',
      shown: applet.showApplets,
      screen: ['applets'],
      button: { label: t('route_room_main.applets'), ariaLabel: 'Applets', disabled: applet.appletsDisabled },
      roundButton: {
        label: t('secondary_header.applets_tooltip'),
        disabled: applet.appletsDisabled,
        active: route?.localName === 'applets' && !applet.appletsDisabled,
      },
    },
  ];
  return features.filter(({ shown }) => shown);
}
