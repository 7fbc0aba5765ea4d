import { OwnShareRoute } from '../../../../lib/bases/duru-route.ts';

export default class StreamToolbar extends OwnShareRoute {}
