import type Controller from '@ember/controller';
import { action, set } from '@ember/object';
import type Transition from '@ember/routing/transition';
import { service } from '@ember/service';
import { AuthenticatedRoute } from '../../lib/bases/duru-route.ts';
import type AnnouncementsService from '../../services/announcements/index.ts';
import type HomeModel from '../../services/cache/home-model.ts';
import type EmergencyService from '../../services/emergency/index.ts';

const EMERGENCY_SCREEN = 'home.emergency-announcements';

/** The screen for announcements to displays. It asks the user before an unsent text is lost. */
export default class Announcements extends AuthenticatedRoute<HomeModel> {
  @service declare announcements: AnnouncementsService;
  @service declare emergency: EmergencyService;

  queryParams = { tab: { refreshModel: true } };

  model({ tab }: Record<string, unknown>): HomeModel | Promise<HomeModel> {
    const model = this.modelFor('home') as HomeModel;
    model.announcementsTab = tab as string | undefined;
    model.onClearTabParam = () => this.forgetTab(this.controller);
    return model;
  }

  afterModel(model: HomeModel) {
    void model.refreshAnnouncementGroups();
    void model.refreshRoomGroups();
    void model.refreshRooms();
  }

  resetController(controller: Controller) {
    this.forgetTab(controller);
    this.announcements.closeQuestion();
  }

  @action
  willTransition(transition: Transition) {
    const { message } = this.announcements;
    // Don't ask when the text is kept: when only a parameter of the address changes, or when the screen for an
    // emergency's texts opens. Don't ask during an alert, either.
    const goesOn = [this.routeName, EMERGENCY_SCREEN].includes(transition.to?.name ?? '');
    // After true, the framework also calls `willTransition` of the parent routes. Inside a room, the room's route may
    // then ask the user a question of its own.
    if (!message || goesOn || this.emergency.activeUnacknowledgedDeviceAlert) return true;
    this.announcements.askBefore(transition);
    return false;
  }

  private forgetTab(controller: Controller) {
    set(controller as Controller & { tab?: string }, 'tab', undefined);
  }
}
