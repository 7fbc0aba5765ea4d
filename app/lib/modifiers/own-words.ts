import { guidFor } from '@ember/object/internals';
import { service } from '@ember/service';
import Modifier from 'ember-modifier';
import type { TextKey } from '../texts.ts';
import type IntlService from '../../services/intl/index.ts';

/**
 * The texts with which screen readers describe buttons that show only an icon. The key is the button's fixed English
 * name, or the first word of this name.
 */
const DEEDS = new Map<string, TextKey>([
  ['Add', 'route_announcements_destination_picker.add_button'],
  ['Browse', 'route_direct_video_add_videos.file_browser_button'],
  ['Cancel Emergency', 'emergency_button_cancel_emergency_button.cancel_button'],
  ['Clear', 'route_share_message.clear_button'],
  ['Close', 'mac_permissions_modal.accessibility_close_button'],
  ['Collapse', 'own_words.show_less'],
  ['decrement', 'own_words.minute_less'],
  ['Decrease', 'own_words.decrease'],
  ['Delete', 'route_direct_video_video_card.delete_button'],
  ['Expand', 'route_whiteboard_toolbar.options_tooltip'],
  ['Increase', 'own_words.increase'],
  ['increment', 'own_words.minute_more'],
  ['Minimize', 'own_words.minimise'],
  ['Mute', 'own_words.mute'],
  ['Next', 'route_direct_video_player_controls.next_button'],
  ['Nudge Close', 'mac_permissions_modal.accessibility_close_button'],
  ['Pause', 'route_direct_video_player_controls.pause_button'],
  ['Play', 'route_direct_video_player_controls.play_button'],
  ['Playlist Options', 'route_whiteboard_toolbar.options_tooltip'],
  ['Previous', 'route_direct_video_player_controls.previous_button'],
  ['Refresh', 'own_words.refresh'],
  ['Remove', 'route_give_control_device_card.remove_button'],
  ['Sort', 'own_words.sort'],
  ['Start', 'own_words.start'],
  ['Stop', 'route_stream_toolbar.stop_button'],
  ['timerBottomRight', 'preview_stream_dialog.botton_right_label'],
  ['timerTopLeft', 'preview_stream_dialog.top_left_label'],
  ['Video Card Options', 'route_whiteboard_toolbar.options_tooltip'],
  ['Volume', 'volume_slider.heading'],
]);

/**
 * The descriptions that this modifier has set. It never changes a description that the button's own component has set.
 */
const described = new WeakMap<Element, string>();

/**
 * Many buttons have a fixed English name, by which other programs find them. This modifier describes such a button to
 * users of screen readers in their own language, with its visible text or the meaning of its icon.
 */
export default class OwnWordsModifier extends Modifier<{
  Element: HTMLButtonElement;
  Args: { Positional: [name?: string] };
}> {
  @service declare intl: IntlService;

  /**
   * `given` is the button's accessible name. A button whose name can change must pass it, or its description wouldn't
   * follow the change.
   */
  modify(button: HTMLButtonElement, [given]: [name?: string]) {
    const name = given ?? button.ariaLabel;
    if (!name || (button.ariaDescription && button.ariaDescription !== described.get(button))) return;
    const words = [...button.querySelectorAll('span')].find(({ textContent }) => textContent.trim());
    if (words) {
      if (words.textContent.trim() === name) return;
      words.id ||= guidFor(words);
      button.setAttribute('aria-describedby', words.id);
      return;
    }
    const deed = DEEDS.get(name) ?? DEEDS.get(name.split(' ')[0] ?? '');
    // A button with a title or a text needs no description, because screen readers read these.
    if (!deed || button.title || button.textContent.trim()) return;
    const text = this.intl.t(deed);
    described.set(button, text);
    button.ariaDescription = text;
  }
}
