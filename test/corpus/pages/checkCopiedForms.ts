// Copies the pages of a form and replaces them, and has pdf.js fill in what comes of it.
import { indexesBetween } from '../../../src/shared/pages/pageRange';
import { formObjects, typeInSecondReader } from '../../support/typeInSecondReader';
import { assertEqual } from '../frame/comparing';
import type { FileTrial } from '../frame/FileTrial';
import type { JudgedFile } from '../frame/JudgedFile';
import { saveAndUndo } from '../frame/saveAndUndo';
import { assertSamePages } from './samePages';

/**
 * Takes a form, makes copies of its pages in two ways, and sees that the fields of each copy still
 * calculate as before. One way combines the form with itself, which must give a second set of
 * fields; the other puts the form's own saved pages in place of the open ones. Both end in the
 * same comparison: a few numbers are typed into the form and into the copy, and the resulting
 * values of the fields must agree. Fields are matched by their position, because a copy may bear
 * other names.
 */
const MOST_TYPED = 5;

/** Without signatures, which become part of the page. */
async function fieldNames(file: JudgedFile, start = 0, end = file.pages.length): Promise<string[]> {
  const fields = (await file.facts()).pages.slice(start, end).flatMap(page => page.fields);
  return fields.filter(({ type }) => type !== 'Sig').map(({ name }) => name);
}

/** What a person could type, into fields that are not worked out themselves. */
function numbersToType(form: JudgedFile): Promise<[name: string, value: string][]> {
  // Without a calculation order there is nothing to compare, and the empty list makes the caller
  // stop. Otherwise at most five text fields get 3, 4, 5, 6 and 7, so no two inputs hold the same
  // number.
  return form.ask(async document => {
    if (!(await document.getCalculationOrderIds())?.length) return [];
    const inputs = Object.entries(await formObjects(document)).filter(
      ([, fields]) => fields[0]!.type === 'text' && !fields.some(field => field.actions?.Calculate),
    );
    return inputs.slice(0, MOST_TYPED).map(([name], position) => [name, String(position + 3)]);
  });
}

/** The copy of the form that begins at the page index `at` works out what the form itself does. */
async function assertSameSums(form: JudgedFile, made: JudgedFile, at: number): Promise<void> {
  const typed = await numbersToType(form);
  if (typed.length === 0) return;
  // Both lists run in page order, so the name at a position in one belongs to the same position in
  // the other. With a form of three pages and `at` 3, the second list is read from the indexes 3
  // to 5.
  const [before, after] = [await fieldNames(form), await fieldNames(made, at, at + form.pages.length)];
  const newNames = new Map(before.map((name, position) => [name, after[position]!]));
  const valuesIn = (file: JudgedFile, nameOf: (name: string) => string) =>
    file.ask(async document => {
      const values = await typeInSecondReader(
        document,
        typed.map(([name, value]) => [nameOf(name), value]),
      );
      // Keyed by the form's own names in both files, so that renamed fields compare equal.
      return before.map(name => [name, values[nameOf(name)]]);
    });
  const expected = await valuesIn(form, name => name);
  assertEqual(await valuesIn(made, name => newNames.get(name)!), expected, `The copy from page ${at + 1} on has other sums`);
}

async function combineWithItself(trial: FileTrial): Promise<void> {
  const [form, original] = [await trial.unchanged(), trial.info.encrypted ? await trial.unchanged() : trial.original];
  const sources = [{ useOpenDocument: true }, { bytes: await original.bytes() }];
  const made = await trial.judge((await trial.act('pages.combine', { docId: trial.docId, sources })).bytes);
  // A field that shows in several places counts once. A form with 4 names must give 8: had the
  // copies kept their names, there would still be 4.
  const count = async (file: JudgedFile) => new Set((await fieldNames(file)).filter(Boolean)).size;
  assertEqual(await count(made), 2 * (await count(form)), 'The number of fields differs');
  for (const at of [0, form.pages.length]) await assertSameSums(form, made, at);
}

async function replaceByNewerVersion(trial: FileTrial): Promise<void> {
  const { docId, info } = trial;
  const form = await trial.unchanged();
  const args = { docId, pageIds: info.pages.map(page => page.id), source: { bytes: await form.bytes() } };
  const saved = await saveAndUndo(trial, () => trial.act('pages.replace', args));
  // No `renames` here: fields that replace themselves must keep their names.
  await assertSamePages(saved, { file: form, indexes: indexesBetween(0, info.pageCount) });
  await assertSameSums(form, saved, 0);
}

export async function checkCopiedForms(trial: FileTrial): Promise<void> {
  if ((await fieldNames(await trial.unchanged())).length === 0) return;
  await trial.attempt('combine a form with itself', () => combineWithItself(trial));
  await trial.attempt('replace a form by its newer version', () => replaceByNewerVersion(trial));
}
