import DuruService from '../../lib/bases/duru-service.ts';

interface Interception {
  isHidden: boolean;
  isRestart: boolean;
  streamSource: string;
}

/** The applets of a room. Until they are built, none is offered. */
export default class AppletService extends DuruService {
  currentRunning = null;
  /** What the running applet was started with. */
  appletCustomParams: unknown = null;
  isLiveCaptionsRunning = false;
  isWhiteboardRunning = false;
  isOnlyHiddenWhiteboardRunning = false;
  canLeaveRoom = true;
  canUseWhiteboard = false;
  whiteboardRoomButtonDisabled = false;
  showApplets = false;
  appletsDisabled = true;
  showLiveCaptions = false;
  liveCaptionsDisabled = true;
  liveCaptionsAppletName = 'Live Captions';

  whiteboardApplet: { id: string } | null = null;

  /** The picture lies in the whiteboard applet's storage under this key. */
  activateWhiteboardForAnnotation(_storageKey: string) {
    return Promise.reject(new Error('no applet runs yet'));
  }

  /** A running applet may show a new share inside itself. True: it did, so the share needs no display. */
  attemptScreenShareIntercept(_share: Interception) {
    return Promise.resolve(false);
  }
}
