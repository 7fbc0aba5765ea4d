import { cached, tracked } from '@glimmer/tracking';
import type { Notebooks } from '../../../services/cloud/operations/content.ts';

interface Entry {
  id: string;
  name: string;
}

interface Section extends Entry {
  pages: Entry[];
}

interface Notebook extends Entry {
  sections: Section[];
}

/**
 * The id of two entries: "Create New Section" in the list of sections, and "Create New Page" in the list of pages. It
 * differs from null, which means that the user has chosen no entry.
 */
const NEW = '';
const NEW_SECTION: Section = { id: NEW, name: '(+) Create New Section', pages: [] };
const NEW_PAGE: Entry = { id: NEW, name: '(+) Create New Page' };

const entries = <Value>(record: Record<string, Value>) =>
  Object.entries(record).map(([id, value]) => ({ id, ...value }));

export const readNotebooks = (notebooks: Notebooks): Notebook[] =>
  entries(notebooks).map((notebook) => ({
    ...notebook,
    sections: entries(notebook.sections).map((section) => ({ ...section, pages: entries(section.pages) })),
  }));

const byId = <Item extends Entry>(items: readonly Item[], id: string | null) => items.find((item) => item.id === id);

/** The notebook, section and page for a picture, as far as the user has chosen them. */
export default class Place {
  @tracked notebooks: readonly Notebook[] = [];
  @tracked private notebookId: string | null = null;
  @tracked private sectionId: string | null = null;
  @tracked private pageId: string | null = null;
  @tracked sectionName = '';
  @tracked pageName = '';

  get hasSingleNotebook() {
    return this.notebooks.length === 1;
  }

  get notebook() {
    return this.hasSingleNotebook ? this.notebooks[0] : byId(this.notebooks, this.notebookId);
  }

  @cached
  get sections() {
    return [NEW_SECTION, ...(this.notebook?.sections ?? [])];
  }

  get section() {
    return byId(this.sections, this.sectionId);
  }

  get newSection() {
    return this.section === NEW_SECTION;
  }

  @cached
  get pages() {
    return [NEW_PAGE, ...(this.section?.pages ?? [])];
  }

  get page() {
    return byId(this.pages, this.pageId);
  }

  get newPage() {
    return this.page === NEW_PAGE;
  }

  /** The chosen place, as the backend needs it. Is undefined until everything is chosen and named. */
  get target() {
    const { notebook, newPage, newSection, page, pageName, section, sectionName } = this;
    if (!notebook || !section || !page || (newPage && !pageName) || (newSection && !sectionName)) return undefined;
    return {
      notebook_id: notebook.id,
      page_id: page.id,
      page_name: pageName,
      section_id: section.id,
      section_name: sectionName,
    };
  }

  /**
   * Every notebook can have a new section. If the user has chosen to create one, this choice and the section's name
   * stay when the notebook changes.
   */
  setNotebookId = (id: string | null) => {
    if (id === this.notebookId) return;
    this.notebookId = id;
    if (this.sectionId) this.setSectionId(null);
  };

  setSectionId = (id: string | null) => {
    if (id === this.sectionId) return;
    if (this.newSection) this.sectionName = '';
    this.sectionId = id;
    if (this.newSection) this.setPageId(NEW);
    else if (this.pageId) this.setPageId(null);
  };

  setPageId = (id: string | null) => {
    if (id === this.pageId) return;
    if (this.newPage) this.pageName = '';
    this.pageId = id;
  };
}
