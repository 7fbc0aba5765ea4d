/**
 * The functions with which the page calls the plugins of the phone's native application. The plugins themselves aren't
 * in this repository: `host.ts` simulates them.
 */
export type Answer = (value: unknown) => void;
export type Run = (says: Answer, fails: Answer, service: string, action: string, args: unknown[]) => void;

const ignore = () => {};

export const createPlugins = (run: Run) => ({
  detectchromeos: {
    isChromeOS: (says: Answer, fails: Answer) => run(says, fails, 'DetectChromeOS', 'isChromeOS', []),
  },
  screenshare: {
    /** Sends the screen in the box's own format. */
    startScreenShare: (
      says: Answer,
      fails: Answer,
      roomName: string,
      roomIP: string,
      roomUrl: string,
      targetWidth: number,
      targetHeight: number,
      targetQualityBitrate: number,
      targetQualityAudioBitrate: number,
      targetVideoPort: number,
      targetAudioPort: number,
    ) =>
      run(says, fails, 'ScreenShare', 'startScreenShare', [
        roomName,
        roomIP,
        roomUrl,
        targetWidth,
        targetHeight,
        targetQualityBitrate,
        targetQualityAudioBitrate,
        targetVideoPort,
        targetAudioPort,
      ]),
    stopScreenShare: (says: Answer, fails: Answer) => run(says, fails, 'ScreenShare', 'stopScreenShare', []),
  },
  screensharewebrtc: {
    /**
     * Sends the screen over WebRTC. `says` gets the offer, each WebRTC candidate, and events such as the end of the
     * share. The `type` of each value tells which of these it is.
     */
    startScreenShare: (
      says: Answer,
      fails: Answer,
      targetWidth: number,
      targetHeight: number,
      targetFrameRate: number,
      codec: string,
      statsInterval: number,
      iceServers: string,
      roomName: string,
      roomUrl: string,
    ) =>
      run(says, fails, 'ScreenShareWebRTC', 'startScreenShare', [
        targetWidth,
        targetHeight,
        targetFrameRate,
        codec,
        statsInterval,
        iceServers,
        roomName,
        roomUrl,
      ]),
    processIceCandidate: (says: Answer, fails: Answer, candidate: string, sdpMLineIndex: number) =>
      run(says, fails, 'ScreenShareWebRTC', 'processIceCandidate', [candidate, sdpMLineIndex]),
    setRemoteDescription: (says: Answer, fails: Answer, sdp: string) =>
      run(says, fails, 'ScreenShareWebRTC', 'setRemoteDescription', [sdp]),
    stopScreenShare: (says: Answer = ignore, fails: Answer = ignore) =>
      run(says, fails, 'ScreenShareWebRTC', 'stopScreenShare', []),
  },
});

export type Plugins = ReturnType<typeof createPlugins>;
