import { distance } from 'fastest-levenshtein';

const byCodeUnits = (a: string, b: string) => Number(a > b) - Number(a < b);

/** Returns the templates whose name contains the term, with the closest names first. */
export function searchTemplates<Template extends { name: string }>(templates: Template[], term: string) {
  const query = term.toLowerCase().trim();
  return templates
    .filter(({ name }) => name.toLowerCase().includes(query))
    .map((template) => ({
      far: distance(query, template.name.toLowerCase().replace(/[^a-z0-9]/g, '')),
      template,
    }))
    .sort((a, b) => a.far - b.far || byCodeUnits(a.template.name, b.template.name))
    .map(({ template }) => template);
}
