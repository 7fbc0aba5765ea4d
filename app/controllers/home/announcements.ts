import Controller from '@ember/controller';

/** Reads the parameter in the address of the announcements: the tab to open. */
export default class AnnouncementsController extends Controller {
  queryParams = ['tab'];
  tab?: string;
}
