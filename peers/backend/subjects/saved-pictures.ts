/*
 * Saves clients' pictures to drives and notebooks in two steps. A client first asks for an upload
 * form, and the form's key prefix is noted as a delivery together with the account and the place
 * it is meant for. Once the file is in the storage, deliver matches it to its delivery by that
 * prefix and moves it to driveFiles or to a notebook page. Files move only when deliver runs,
 * which the notebooks handler sees to before it answers.
 */
import { found, Refusal } from '../reply.ts';
import type { State } from '../state.ts';
import type { Call, Subject } from '../subject.ts';
import { accountFor } from './linked-accounts.ts';
import { filesOf, presign } from './storage.ts';

/**
 * The pictures stay in the state; the list of notebooks sends just the names of pages.
 */
interface Page {
  id: string;
  name: string;
  pictures: Buffer[];
}

interface Notebook {
  id: string;
  /** The e-mail address of the linked account that owns the notebook. */
  email: string;
  name: string;
  sections: { id: string; name: string; pages: Page[] }[];
}

/**
 * For sections and pages, an id points to an existing one, and the name matters only when there is
 * no id. A notebook is always named by its id.
 */
type Target = Record<'notebook_id' | 'page_id' | 'page_name' | 'section_id' | 'section_name', string>;

/**
 * The target is present only for 'onenote', and deliver tells notebooks from drives by it.
 */
interface Delivery {
  /** The beginning of the file's key in the storage. */
  prefix: string;
  email: string;
  service: 'drive' | 'onedrive' | 'onenote';
  target?: Target;
}

declare module '../state.ts' {
  interface Data {
    notebooks: Notebook[];
    /** Pictures that clients are about to upload, and where each one belongs. */
    deliveries: Delivery[];
    /** The pictures that have arrived in the users' drives. */
    driveFiles: { email: string; service: Delivery['service']; name: string; file: Buffer }[];
  }
}

/**
 * The person is the beginning of an e-mail address, completed in seedNotebooks. The sections map
 * each title to the names of its pages.
 */
const SHELF: [person: string, notebook: string, sections: Record<string, string[]>][] = [
  ['amira@', 'Chemistry 9b', { Atoms: ['The periodic table', 'Which are metals?'], Acids: ['Lemons'] }],
  ['amira@', 'Staff Room', { Minutes: [] }],
  ['private.amira@', 'Garden', { Herbs: ['Basil'] }],
];

/**
 * Ids are built from positions, counted from 0: in the first notebook, Acids is 'section-0-1' and
 * its page Lemons is 'page-0-1-0'. Each call builds new lists, so added pages and pictures don't
 * reach SHELF.
 */
const seedNotebooks = () =>
  SHELF.map(([person, name, sections], notebook) => ({
    id: `notebook-${notebook}`,
    email: `${person}harbourview.example`,
    name,
    sections: Object.entries(sections).map(([title, pages], section) => ({
      id: `section-${notebook}-${section}`,
      name: title,
      pages: pages.map((page, index) => ({ id: `page-${notebook}-${section}-${index}`, name: page, pictures: [] })),
    })),
  }));

/** Finds the item with this id. Without an id, it adds a new item. */
function pick<Item extends { id: string; name: string }>(items: Item[], id: string, create: () => Item) {
  // An unknown id doesn't lead to a new item; it goes to found like other failed lookups.
  if (id) return found(items.find((item) => item.id === id));
  const item = create();
  // Checked before the item joins the list, so a refused one leaves no trace there.
  if (!item.name) throw new Refusal(422, { error: 'It needs a name.' });
  items.push(item);
  return item;
}

/**
 * Creates a missing section or page along the way, but never a notebook. The page is looked for
 * only within the chosen section.
 */
function pageFor(state: State, { notebook_id, page_id, page_name, section_id, section_name }: Target) {
  const notebook = found(state.data.notebooks.find(({ id }) => id === notebook_id));
  const section = pick(notebook.sections, section_id, () => ({
    id: `section-${state.nextId()}`,
    name: section_name,
    pages: [],
  }));
  return pick(section.pages, page_id, () => ({ id: `page-${state.nextId()}`, name: page_name, pictures: [] }));
}

/** Copies uploaded pictures from the storage to the drives and notebooks that they are for. */
export function deliver(state: State) {
  const { data } = state;
  // The filter moves the files as a side effect. True keeps a delivery waiting for its upload, and
  // false drops it once its file has been handed on, so that the next run doesn't add it again.
  data.deliveries = data.deliveries.filter(({ email, prefix, service, target }) => {
    // The slash keeps a prefix such as 'a1' from matching the key 'a12/x.png'. A delivery takes
    // the first file that fits.
    const [key = '', file] = [...filesOf(state)].find(([one]) => one.startsWith(`${prefix}/`)) ?? [];
    if (!file) return true;
    // For a drive, the name is what follows the prefix and its slash: 'a1/x.png' is filed as
    // 'x.png'.
    if (target) pageFor(state, target).pictures.push(file);
    else data.driveFiles.push({ email, service, name: key.slice(prefix.length + 1), file });
    return false;
  });
}

/**
 * The prefix must come from the very form that the client receives, because it is all that ties
 * the later upload to this delivery.
 */
function expect(call: Call, service: Delivery['service'], email: string, target?: Target) {
  const form = presign(service, call);
  call.state.data.deliveries.push({ prefix: form.key_prefix, email, service, target });
  return form;
}

/**
 * Reads parameters written with brackets, such as metadata[page_id].
 */
const targetOf = ({ query }: Call) =>
  Object.fromEntries(
    ['notebook_id', 'page_id', 'page_name', 'section_id', 'section_name'].map((name) => [
      name,
      query.get(`metadata[${name}]`) ?? '',
    ]),
  ) as Target;

/**
 * Turns a list into an object keyed by id, the shape in which notebooks, sections and pages are
 * sent.
 */
const byId = <Item extends { id: string }, Value>(items: Item[], value: (item: Item) => Value) =>
  Object.fromEntries(items.map((item) => [item.id, value(item)]));

function notebooks(call: Call) {
  const { email } = accountFor(call, 'microsoft', 'onenote');
  // Runs before the list is built, so that sections and pages created by a finished upload are in
  // it.
  deliver(call.state);
  // Compares with the linked account's address, which can differ from the one the user signs in
  // with.
  const own = call.state.data.notebooks.filter((notebook) => notebook.email === email);
  return {
    notebooks: byId(own, ({ name, sections }) => ({
      name,
      sections: byId(sections, (section) => ({
        name: section.name,
        pages: byId(section.pages, (page) => ({ name: page.name })),
      })),
    })),
  };
}

/** The drives and notebooks in which users keep their pictures. */
export default {
  seed: () => ({ deliveries: [], driveFiles: [], notebooks: seedNotebooks() }),
  routes: {
    'GET users/google/integration/presigned_url': (call) =>
      expect(call, 'drive', accountFor(call, 'google', 'drive').email),
    'GET users/microsoft/integration/onenote_notebooks': notebooks,
    'GET users/microsoft/integration/presigned_url': (call) => {
      // Anything but 'onenote', a missing value included, counts as 'onedrive'. The same value
      // then picks the account, the form and whether there is a target.
      const service = call.query.get('service') === 'onenote' ? 'onenote' : 'onedrive';
      const { email } = accountFor(call, 'microsoft', service);
      return expect(call, service, email, service === 'onenote' ? targetOf(call) : undefined);
    },
  },
} satisfies Subject;
