import type { TimerPosition } from '../../lib/enums/index.ts';
import { formatAnswers } from './answers.ts';
import DisplayRequests from './display-requests.ts';
import type { AccessMode, Question } from './wire.ts';

type PollType = 'instant';

/** Who controls the displays, how the room behaves, and the tools of a lesson. */
export default class RoomRequests extends DisplayRequests {
  // Control. What the role or the box rules out isn't sent, and counts as done.

  async requestControl() {
    if (!this.platform.hasPermissionsToShare) {
      this.showShareScreenPermissionsModal = true;
      throw new Error('the screen may not be shared');
    }
    if (this.currentUser.isPresenter || !this.hasControlFeature) return;
    await this.request('control_request');
    this.requestingControl = true;
  }

  /** A presenter turns a device's request down; a student withdraws theirs, or gives control up. */
  async cancelControl(id?: string) {
    if (!this.hasControlFeature) return;
    if (!this.currentUser.isPresenter) await this.stopMyDisplays();
    await this.request('control_cancel', { id });
    this.requestingControl = false;
  }

  async grantControl(id: string, screens?: number[]) {
    return this.mayGiveControl
      ? this.request('control_grant', { id, screens, version: this.controlVersion })
      : undefined;
  }

  async grantControlAndShare(id: string, screens?: number[]) {
    await this.shareOtherScreen(id, screens);
    await this.grantControl(id, screens);
  }

  /** Without an id every student has to leave. */
  kick(id?: string) {
    return this.request('kick', { id });
  }

  // Settings of the room, for a number of minutes

  setAccessMode(access_mode: AccessMode, timeout: number) {
    return this.request('set_access_mode', { access_mode, timeout });
  }

  resetAccessMode() {
    return this.request('set_access_mode', { access_mode: this.accessModeDefault, version: 2 });
  }

  setRoomMute(room_mute: boolean, timeout: number) {
    return this.request('set_room_mute', { room_mute, timeout });
  }

  resetRoomMute() {
    return this.request('set_room_mute', { room_mute: this.roomMuteDefault, version: 2 });
  }

  setChainEcho(chain_echo: boolean, timeout: number) {
    return this.request('set_chain_echo', { chain_echo, timeout });
  }

  resetChainEcho() {
    return this.request('set_chain_echo', { chain_echo: this.chainEchoDefault, version: 2 });
  }

  setSignageDisable(signage_disable: boolean, timeout: number) {
    return this.request('set_signage_disable', { signage_disable, timeout });
  }

  resetSignageDisable() {
    return this.request('set_signage_disable', { signage_disable: this.signageDisableDefault, version: 2 });
  }

  setQuadrants(quadrants: boolean, timeout: number) {
    return this.request('set_quadrants', { quadrants, timeout });
  }

  // Polls

  startDefaultPoll(type: PollType, questions: object[], delay: number) {
    return this.request('poll_start', { delay, questions, type, version: 2 });
  }

  startTemplatePoll(type: PollType, template_id: string, overrides: object[], delay: number) {
    return this.request('poll_start', { delay, overrides, template_id, type, version: 2 });
  }

  stopPoll(type: PollType) {
    return this.request('poll_stop', { type });
  }

  respondToQuestion(answer: number) {
    return this.request('poll_respond', { answer });
  }

  respondToFreeFormQuestion(label: string) {
    return this.request('poll_respond', { label, version: 2 });
  }

  markPollActive(type: PollType, active: boolean) {
    return this.request('poll_active', { active, type });
  }

  formatAnswers(question?: Question | null) {
    return formatAnswers(question, this.pollEmojis, this.platform.isHttpsContext);
  }

  // The share timer and the widgets

  startTimer() {
    return this.request('timer_start');
  }

  pauseTimer() {
    return this.request('timer_pause');
  }

  showTimer() {
    return this.request('timer_show');
  }

  hideTimer() {
    return this.request('timer_hide');
  }

  resetTimer(duration_ms: number, position: TimerPosition) {
    return this.request('timer_reset', { duration_ms, position });
  }

  adjustTimer(adjust_ms: number) {
    return this.request('timer_adjust', { adjust_ms });
  }

  adjustTimerPosition(position: TimerPosition) {
    return this.request('timer_position', { position });
  }

  lapWidget(display_id: string) {
    return this.request('widget_lap', { display_id });
  }

  pauseWidget(display_id: string) {
    return this.request('widget_pause', { display_id });
  }

  playWidget(display_id: string) {
    return this.request('widget_play', { display_id });
  }

  resetWidget(display_id: string) {
    return this.request('widget_reset', { display_id });
  }

  // Links, messages and applets

  sendLink(link: string) {
    return this.request('set_link', { link });
  }

  sendMessage(message: string) {
    return this.request('set_message', { message });
  }

  startApplet(applet_id: string, custom_params?: object) {
    const customParams = custom_params ? JSON.stringify(custom_params) : 'none';
    this.logger.debug('startApplet', { appletId: applet_id, customParams });
    return this.request('applet_start', { applet_id, custom_params });
  }

  stopApplet() {
    this.logger.debug('stopApplet');
    return this.request('applet_stop');
  }

  sendAppletMessage(message: object) {
    this.logger.debug('sendAppletMessage', { message });
    return this.request('applet_message_from_client', { message });
  }

  // Devices and the classroom stream

  getDevices() {
    return this.request('get_list');
  }

  usbAccessAcquire() {
    return this.request('usb_access_acquire');
  }

  usbAccessRelease() {
    return this.request('usb_access_release');
  }

  livestreamConfigure(configuration: { allow_all: boolean }) {
    return this.request('livestream_configure', configuration);
  }

  livestreamMediasoupMessage(message_type: string, payload: object) {
    return this.request('livestream_mediasoup_message', { message_type, payload });
  }
}
