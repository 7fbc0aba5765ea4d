import { normalizePath } from 'vite';
import { readdirSync, readFileSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';

const PACKAGE = /^.*\/node_modules\/(@[^/]+\/)?[^/]+/;
const LICENCE_FILE = /^(?:licen[cs]e|copying|ofl)(?:[.-][a-z]+)?(?:_(\w+))?$/i;

/** Finds the name of a licence by its text, for packages that don't tell it. */
const KNOWN = [
  [/SIL OPEN FONT LICENSE/i, 'OFL-1.1'],
  [/Apache License/i, 'Apache-2.0'],
  [/CC0 1\.0/, 'CC0-1.0'],
  [/Redistribution and use in source and binary forms/i, 'BSD'],
  [/Permission is hereby granted, free of charge|\bMIT\b/, 'MIT'],
];
const guess = (text) => KNOWN.find(([pattern]) => pattern.test(text))?.[1] ?? '';

const read = (...path) => readFileSync(join(...path), 'utf8').replaceAll('\r\n', '\n');

/**
 * Returns the texts of the licences in a folder. A file's name can say which part is meant, as in `LICENSE_LIBERATION`.
 */
const textsIn = (folder) =>
  readdirSync(folder).flatMap((file) => {
    const match = LICENCE_FILE.exec(file);
    return match ? [{ part: match[1], text: read(folder, file).trim() }] : [];
  });

/** Returns the licence at the end of a package's readme, where small packages have it. */
function textInReadme(folder) {
  const file = readdirSync(folder).find((name) => /^readme/i.test(name));
  return file
    ? (read(folder, file)
        .split(/^#+ *licen[cs]e.*$/im)[1]
        ?.trim() ?? '')
    : '';
}

function describePackage(folder) {
  const { license, name, version } = JSON.parse(read(folder, 'package.json'));
  const texts = textsIn(folder).map(({ text }) => text);
  const licenceText = texts.join('\n\n') || textInReadme(folder);
  return { name, version, licences: license?.type ?? license ?? guess(licenceText), licenceText };
}

/** Lists the fonts and other parts that a package has taken from others. Their licences lie beside them. */
function describeParts(folder, { name, version }) {
  const place = `${name}/${basename(folder)}`;
  return textsIn(folder).map(({ part, text }) => ({
    name: part ? `${place} (${part})` : place,
    version,
    licences: guess(text),
    licenceText: text,
  }));
}

function listLicences(files) {
  const entries = new Map();
  const add = (entry) => entries.set(`${entry.name} ${entry.version}`, entry);
  const folders = new Set(files.filter((file) => PACKAGE.test(file)).map(dirname));
  for (const folder of folders) {
    const root = PACKAGE.exec(folder)[0];
    const owner = describePackage(root);
    add(owner);
    if (folder !== root) describeParts(folder, owner).forEach(add);
  }
  return [...entries].sort(([one], [other]) => (one < other ? -1 : 1)).map(([, entry]) => entry);
}

const filesIn = (part) =>
  part.type === 'chunk'
    ? Object.keys(part.modules).filter((id) => part.modules[id].renderedLength > 0)
    : part.originalFileNames.map((file) => normalizePath(resolve(file)));

/** Writes the licences of all packages in the build to a file, with an entry for each version of a package. */
export const licences = {
  name: 'licences',
  apply: (_config, { command, mode }) => command === 'build' && mode === 'production',
  generateBundle(_options, bundle) {
    const source = JSON.stringify(listLicences(Object.values(bundle).flatMap(filesIn)));
    this.emitFile({ type: 'asset', fileName: 'licences/licences.json', source });
  },
};
