// Makes resources/dictionaries/ and their table from Debian's Hunspell packages. The results are committed and large:
// run this only to take newer word lists. It needs the packages named below, and "qtwebengine5-dev-tools".
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { brotliCompressSync, constants, gunzipSync } from 'node:zlib';
import { root } from './prepare.mjs';

const CONVERTER = '/usr/lib/qt5/bin/qwebengine_convert_dict';
const TARGET = join(root, 'resources/dictionaries');
const TABLE = join(root, 'src/main/spelling/shipped.json');

/**
 * In the order of every list of languages in the program. `file` is the name under which Chromium looks for the dictionary.
 * Where the authors offer several licences, `texts` names the one that we take; without one, the notice holds the terms.
 */
// prettier-ignore
const LANGUAGES = [
  ['en-GB', 'English (UK)',          'en-GB-10-2.bdic', 'en_GB', 'hunspell-en-gb',        ['LGPL-3', 'GPL-3']],
  ['en-US', 'English (US)',          'en-US-10-2.bdic', 'en_US', 'hunspell-en-us',        []],
  ['fr',    'French',                'fr-FR-3-0.bdic',  'fr',    'hunspell-fr-classical', ['MPL-2.0']],
  ['de',    'German',                'de-DE-3-0.bdic',  'de_DE', 'hunspell-de-de',        ['GPL-3']],
  ['es',    'Spanish',               'es-ES-3-0.bdic',  'es_ES', 'hunspell-es',           ['GPL-3']],
  ['it',    'Italian',               'it-IT-3-0.bdic',  'it_IT', 'hunspell-it',           ['GPL-3']],
  ['pt-BR', 'Portuguese (Brazil)',   'pt-BR-3-0.bdic',  'pt_BR', 'hunspell-pt-br',        ['LGPL-3', 'GPL-3']],
  ['pt-PT', 'Portuguese (Portugal)', 'pt-PT-3-0.bdic',  'pt_PT', 'hunspell-pt-pt',        ['LGPL-2.1']],
  ['nl',    'Dutch',                 'nl-NL-3-0.bdic',  'nl',    'hunspell-nl',           []],
  ['pl',    'Polish',                'pl-PL-3-0.bdic',  'pl_PL', 'hunspell-pl',           ['Apache-2.0']],
  ['tr',    'Turkish',               'tr-TR-4-0.bdic',  'tr_TR', 'hunspell-tr',           ['MPL-2.0']],
  ['ru',    'Russian',               'ru-RU-3-0.bdic',  'ru_RU', 'hunspell-ru',           []],
].map(([code, name, file, list, debianPackage, texts]) => ({ code, name, file, list, debianPackage, texts }));

/** The rules and the words in UTF-8, which is all that the Hunspell library of the program speaks. */
function readWordList(list) {
  const [rules, words] = ['aff', 'dic'].map(ending => readFileSync(`/usr/share/hunspell/${list}.${ending}`));
  const decoder = new TextDecoder(/SET (\S+)/.exec(rules.toString('latin1'))[1]);
  const wordList = { aff: decoder.decode(rules).replace(/^SET \S+/m, 'SET UTF-8'), dic: withoutRemarks(decoder.decode(words)) };
  return list === 'en_GB' ? withoutHashFlag(wordList) : wordList;
}

/** The converter takes the flag "#" for the start of a comment. Chromium then reads no further rule, and marks "walked". */
function withoutHashFlag({ aff, dic }) {
  const rename = flags => flags.replaceAll('#', '%');
  return { aff: aff.replace(/^COMPOUNDRULE .*/gm, rename), dic: dic.replace(/\/.*/g, rename) };
}

/** Comments and notes on grammar are half of some lists, and say nothing about spelling. */
function withoutRemarks(words) {
  const lines = words.split(/\r?\n/).map(line => line.replace(/^\/.*|\t.*| [a-z]{2}:.*/, ''));
  return `${lines.filter(Boolean).join('\n')}\n`;
}

function convertForChromium({ aff, dic }, file) {
  const folder = mkdtempSync(join(tmpdir(), 'pellix-dictionary-'));
  try {
    writeFileSync(join(folder, 'list.aff'), aff);
    writeFileSync(join(folder, 'list.dic'), dic);
    execFileSync(CONVERTER, [join(folder, 'list.dic'), file], { env: { ...process.env, QT_WEBENGINE_ICU_DATA_DIR: folder } });
  } finally {
    rmSync(folder, { recursive: true });
  }
}

function compress(text) {
  return brotliCompressSync(text, { params: { [constants.BROTLI_PARAM_LGWIN]: constants.BROTLI_MAX_WINDOW_BITS } });
}

/** Authors and terms. Most packages share one copyright file, in which each language has a paragraph. */
function readNotice({ code, list, debianPackage }) {
  const documents = `/usr/share/doc/${debianPackage}`;
  if (code === 'en-GB') return gunzipSync(readFileSync(`${documents}/README_en_GB.txt.gz`)).toString();
  const copyright = readFileSync(`${documents}/copyright`, 'utf8');
  const isOwn = paragraph => [code, list].some(folder => paragraph.startsWith(`Files: dictionaries/${folder}/*`));
  return copyright.split('\n\n').find(isOwn) ?? copyright;
}

function makeDictionary(language) {
  const { code, name, file, list, debianPackage, texts } = language;
  const wordList = readWordList(list);
  convertForChromium(wordList, join(TARGET, file));
  for (const [ending, text] of Object.entries(wordList)) writeFileSync(join(TARGET, `${code}.${ending}.br`), compress(text));

  const version = execFileSync('dpkg-query', ['--show', '--showformat=${Version}', debianPackage], { encoding: 'utf8' });
  const source = `Debian package ${debianPackage} ${version}`;
  const licence = texts.length ? `Under the licence ${texts[0]}.` : 'Under the permissive licence that its notice gives.';
  const readme = { file: `notices/${code}.txt`, encoding: 'utf8' };
  const heading = `${name}, from the ${source}. ${licence}\nModified for Pellix PDF: recoded, without remarks, and in other file formats.`;
  writeFileSync(join(TARGET, readme.file), `${heading}\n\n${readNotice(language).trim()}\n`);
  for (const text of texts) copyFileSync(`/usr/share/common-licenses/${text}`, join(TARGET, `licences/${text}.txt`));

  const bytes = readFileSync(join(TARGET, file));
  const sha256 = createHash('sha256').update(bytes).digest('hex');
  return { code, name, file, bytes: bytes.length, sha256, source, licence, texts, readme };
}

rmSync(TARGET, { recursive: true, force: true });
for (const folder of ['notices', 'licences']) mkdirSync(join(TARGET, folder), { recursive: true });
writeFileSync(TABLE, `${JSON.stringify(LANGUAGES.map(makeDictionary), null, 2)}\n`);
