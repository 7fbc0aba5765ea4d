import type RouteRoom from './index.ts';

/** The client offers to make a room the default room when the user has entered it this many times in a row. */
const HABIT = 5;

/** Offers to make this room the user's default room, if the user has none and often enters this room. */
export function offerDefaultRoom(screen: RouteRoom) {
  const { currentUser, notifications, socket, storage } = screen;
  const { room } = socket;
  if (!room?.id || !currentUser.enableDefaultRooms || currentUser.defaultRoomId || socket.isRoomCombination) return;
  const { count, dismissed_room_ids, room_id } = storage.consecutiveRoomJoinCount;
  if (room_id !== room.id || dismissed_room_ids.includes(room.id) || count < HABIT) return;

  const ask = async () => {
    void showDefaultRoomDialog(screen);
    await updateHabit(screen, { count: 0 });
  };
  const dismiss = () => {
    const dismissed = storage.consecutiveRoomJoinCount.dismissed_room_ids;
    return updateHabit(screen, { dismissed_room_ids: [...new Set([...dismissed, room.id ?? ''])] });
  };
  notifications.show(
    'information',
    screen.t('route_room_main.default_room_prompt_body_icu', { roomName: room.name }),
    [
      { text: screen.t('route_room_main.default_room_prompt_confirm'), onClick: ask },
      { text: screen.t('route_room_main.default_room_prompt_dismiss'), onClick: dismiss },
    ],
    { duration: null, showClose: false },
  );
}

async function updateHabit(
  { currentUser, socket, storage }: RouteRoom,
  change: { count?: number; dismissed_room_ids?: string[] },
) {
  const habit = storage.consecutiveRoomJoinCount;
  if (!currentUser.enableDefaultRooms || habit.room_id !== socket.room?.id) return;
  await storage.write('consecutive_room_join_count', { ...habit, ...change });
}

function question({ currentUser, socket, t }: RouteRoom) {
  const { roomName } = socket;
  const { defaultRoom } = currentUser;
  const html = { htmlSafe: true } as const;
  if (socket.room?.default) {
    return {
      heading: t('route_room_main.confirm_default_room_remove_title'),
      body: t('route_room_main.confirm_default_room_remove_message_html_icu', { ...html, roomName }),
      confirmLabel: t('route_room_main.confirm_default_room_remove_confirm_label'),
    };
  }
  if (defaultRoom) {
    const texts = { ...html, defaultRoomName: defaultRoom.name, roomName };
    return {
      heading: t('route_room_main.confirm_default_room_replace_title'),
      body: t('route_room_main.confirm_default_room_replace_message_html_icu', texts),
      confirmLabel: t('route_room_main.confirm_default_room_replace_confirm_label'),
    };
  }
  return {
    heading: t('route_room_main.confirm_default_room_set_title'),
    body: t('route_room_main.confirm_default_room_set_message_html_icu', { ...html, roomName }),
    confirmLabel: t('route_room_main.confirm_default_room_set_confirm_label'),
  };
}

export function showDefaultRoomDialog(screen: RouteRoom) {
  const isDefault = screen.socket.room?.default ?? false;
  return screen.dialog.confirm(
    () => changeDefaultRoom(screen, isDefault),
    () => Promise.resolve(),
    { ...question(screen), askedBy: screen },
  );
}

/** Does what the user was asked. `isDefault` tells whether the room was the default room when the question appeared. */
async function changeDefaultRoom(screen: RouteRoom, isDefault: boolean) {
  const { cloud, currentUser, logger, notifications, socket, storage, t } = screen;
  const room_id = socket.room?.id;
  if (!room_id) return;
  const { defaultRoomId, id: user_id } = currentUser;
  try {
    if (isDefault) {
      await cloud.removeDefaultRoom(room_id);
    } else {
      void storage.write('room_code_token_info', undefined);
      await cloud.setDefaultRoom(room_id);
      void cloud.sendEvent('default_room_set', { room_id, user_id });
    }
    if (defaultRoomId) void cloud.sendEvent('default_room_removed', { room_id: defaultRoomId, user_id });
    currentUser.confirmDefaultRoom(isDefault ? null : room_id);
    await storage.forgetRoomHabit();
  } catch (error) {
    logger.warn('error while toggling default room', { error });
    notifications.showWarning(t('route_room.toggle_default_room_error_icu', { isDefault }));
  }
}
