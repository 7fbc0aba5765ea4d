import { AuthenticatedRoute } from '../../../../lib/bases/duru-route.ts';

export default class Applets extends AuthenticatedRoute {}
