import { UnauthenticatedRoute } from '../lib/bases/duru-route.ts';

export default class Login extends UnauthenticatedRoute {}
