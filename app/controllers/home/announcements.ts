import Controller from '@ember/controller';

/** Holds the address's parameter of the announcements: the tab to open. */
export default class AnnouncementsController extends Controller {
  queryParams = ['tab'];
  tab?: string;
}
