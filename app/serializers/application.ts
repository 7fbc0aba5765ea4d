import { RESTSerializer } from '@warp-drive/legacy/serializer/rest';
import { underscore } from '@warp-drive/utilities/string';

/** The backend's keys are in lower case with underscores, one record under the name of its type. */
export default class ApplicationSerializer extends RESTSerializer {
  payloadKeyFromModelName(type: string) {
    return underscore(type);
  }
}
