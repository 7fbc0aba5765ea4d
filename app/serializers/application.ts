import { RESTSerializer } from '@warp-drive/legacy/serializer/rest';
import { underscore } from '@warp-drive/utilities/string';

/** The backend's keys are in lower case with underscores, one record under the name of its type. */
export default class ApplicationSerializer extends RESTSerializer {
  #transforms = new Map<string, unknown>();

  /** Asked for each field of each record. The library would look it up every time, which is slow with many rooms. */
  transformFor(type: string, skipAssertion: boolean) {
    // eslint-disable-next-line @typescript-eslint/no-unsafe-call, @typescript-eslint/no-unsafe-member-access -- untyped there
    if (!this.#transforms.has(type)) this.#transforms.set(type, super.transformFor(type, skipAssertion));
    return this.#transforms.get(type);
  }

  payloadKeyFromModelName(type: string) {
    return underscore(type);
  }
}
