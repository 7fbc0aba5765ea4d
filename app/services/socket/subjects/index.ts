import * as access from './access.ts';
import * as applets from './applets.ts';
import * as classroomStream from './classroom-stream.ts';
import * as content from './content.ts';
import * as control from './control.ts';
import * as devices from './devices.ts';
import * as direct from './direct.ts';
import * as displays from './displays.ts';
import * as features from './features.ts';
import * as notices from './notices.ts';
import * as polls from './polls.ts';
import * as quadrants from './quadrants.ts';
import * as screenshots from './screenshots.ts';
import * as settings from './settings.ts';
import * as shared from './shared.ts';
import * as streams from './streams.ts';
import * as timer from './timer.ts';
import * as usb from './usb.ts';
import * as waits from './waits.ts';
import * as widgets from './widgets.ts';

/** The room's state and the requests to its box, by subject. */
export const subjects = {
  access,
  applets,
  classroomStream,
  content,
  control,
  devices,
  direct,
  displays,
  features,
  notices,
  polls,
  quadrants,
  screenshots,
  settings,
  shared,
  streams,
  timer,
  usb,
  waits,
  widgets,
};

export interface SubjectEvents
  extends
    access.Events,
    applets.Events,
    classroomStream.Events,
    control.Events,
    devices.Events,
    displays.Events,
    notices.Events,
    polls.Events,
    shared.Events,
    streams.Events,
    timer.Events,
    usb.Events {}
