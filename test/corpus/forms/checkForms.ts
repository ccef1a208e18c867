// --forms: a form is listed as pdf.js lists it, and other readers see what is filled in, reset and flattened, and that large enough
// to be read.
import assert from 'node:assert/strict';
import type { FormWidget, SetFieldValueRequest } from '../../../src/shared/operations/forms';
import { EVERY_SCRIPT, lettersOf } from '../../support/fixtures/everyScript';
import { assertEqual } from '../frame/comparing';
import { Unjudged, type FileTrial } from '../frame/FileTrial';
import type { JudgedFile, Word } from '../frame/JudgedFile';
import { assertSamePixels, changedPixels, inkIn } from '../frame/Picture';
import { likelyValue } from './likelyValue';

/**
 * Puts one form through listing, filling, resetting and flattening, and asks pdf.js and poppler
 * whether they see what the engine reports. A filling pairs a widget with the value or tick it is
 * to get; the fillings are worked out once and shared by the attempts. An attempt changes the
 * document, saves it and compares the saved file with the engine's own list or with the unchanged
 * copy. The attempts run one after another on the same document and rely on `FileTrial` to undo
 * their changes, so the first list of widgets serves throughout as the state before.
 */
type Filling = { widget: FormWidget } & Pick<SetFieldValueRequest, 'value' | 'checked'>;

/**
 * What is compared of pdf.js's annotation data; `theirWidgets` adds the page's index, counted from
 * 0 as in the engine's list.
 */
interface TheirWidget {
  pageIndex: number;
  fieldName: string;
  fieldType: string;
  fieldValue?: string | string[];
}

/** Short, since fields may be narrow. */
const TEXTS = ['Łódź', 'Привет', 'Việt', 'ÉTÉ', 'a≤b', 'Ωμέγα', 'שלום', 'سلام', 'x\t5 €'];
const PLAIN_TEXT = 'Ab';
/** For fields that leave the size of several lines to us. */
const LONG_TEXT = EVERY_SCRIPT['a long answer'];

/** In points. */
const SMALLEST_READABLE = 5;

export async function checkForms(trial: FileTrial): Promise<void> {
  const { docId } = trial;
  // Asks the engine anew at each call: `widgets` keeps the state before, and the attempts call
  // this again for the state after.
  const list = async () => (await trial.engine.call('forms.list', { docId })).widgets;
  const widgets = await list();
  await trial.attempt('list', () => assertSameList(trial, widgets));
  // Comes after the comparison, so that an empty list is still held against what pdf.js finds.
  if (!widgets.length) return;
  const pageIndexes = [...new Set(widgets.map(widget => widget.pageIndex))];
  const onPage = (pageIndex: number) => widgets.filter(widget => widget.pageIndex === pageIndex);
  const fillings = fillingsOf(widgets);

  async function fill(chosen = fillings): Promise<void> {
    // A refusal of one field ends the whole attempt, which then counts as refused rather than
    // harmed.
    for (const { widget, ...value } of chosen)
      await trial.act('forms.setValue', { docId, pageId: widget.pageId, id: widget.id, ...value });
  }
  async function assertPagesKept(saved: JudgedFile): Promise<void> {
    for (const pageIndex of pageIndexes) {
      const [before, after] = [await (await trial.unchanged()).picture(pageIndex), await saved.picture(pageIndex)];
      // Leaves out all widgets of the page, not just the filled ones, since a calculated field may
      // change along with them.
      assertSamePixels(before, after, `Page ${pageIndex + 1} has changed beside its fields`, {
        outside: onPage(pageIndex).map(({ rect }) => rect),
        tolerance: 80,
      });
    }
  }
  /** Where each value belongs, and no smaller than the field's height asks for. */
  async function assertReadable(saved: JudgedFile, entries: Filling[]): Promise<void> {
    // Meant for a flattened file, where the values are found in the page's own text and no longer
    // in fields.
    for (const { widget, value = '' } of entries.filter(isShownAsText)) {
      const [left, top, right, bottom] = widget.rect;
      // Keeps the pieces that start within 2 points of the field and are part of its value, so
      // that a printed label nearby doesn't count. For "(1,250)" the piece "1,250" is kept, since
      // "(1250)" includes "1250".
      const inside = (await saved.pieces(widget.pageIndex)).filter(
        ({ text, origin: [x, y] }) =>
          text.trim() &&
          squeezed(value).includes(squeezed(text)) &&
          x > left - 2 &&
          x < right + 2 &&
          y > top - 2 &&
          y < bottom + 2,
      );
      const found = lettersOf(inside.map(({ text }) => text).join(''));
      assert(
        [...lettersOf(value)].every(letter => found.includes(letter)),
        `pdf.js finds "${found}" in ${widget.name}, not "${value}"`,
      );
      // The smallest piece decides. With no piece at all this is Infinity, which passes the check
      // of the size.
      const size = Math.min(...inside.map(piece => piece.size));
      // A field whose shorter side is 5 points or less has no room for readable letters; one with
      // a font size of its own is excused as well.
      const isLow = Math.min(right - left, bottom - top) <= SMALLEST_READABLE;
      assert(widget.fontSize || isLow || size >= SMALLEST_READABLE, `"${value}" is ${size} points high in ${widget.name}`);
    }
  }
  async function assertReadBySecondReader(saved: JudgedFile): Promise<void> {
    for (const { widget, value } of fillings.filter(filling => filling.widget.type === 'text' && !filling.widget.password)) {
      const [letters, wanted] = [lettersOf(await saved.text(widget.pageIndex)), [...lettersOf(value!)]];
      if (widget.rect[0] === widget.rect[2] || widget.rect[1] === widget.rect[3]) continue;
      assert(
        wanted.every(letter => letters.includes(letter)),
        `pdf.js doesn't find all of "${value}"`,
      );
    }
  }
  /** Those that were there before, too: a form may have left them to readers. */
  async function assertTicksShown(saved: JudgedFile, now: FormWidget[]): Promise<void> {
    for (const old of widgets.filter(widget => widget.onState && !widget.hidden)) {
      // The engine's ids still hold within the open document, unlike those in a saved file.
      const isOn = now.find(({ id }) => id === old.id)!.checked;
      if (!isOn || old.rect[0] === old.rect[2] || old.rect[1] === old.rect[3]) continue;
      const [before, after] = [await (await trial.unchanged()).picture(old.pageIndex), await saved.picture(old.pageIndex)];
      // A tick that was there may be drawn anew, so more than half of its ink is enough; a new one
      // must change at least one pixel in its box.
      if (old.checked)
        assert(inkIn(after, old.rect) > inkIn(before, old.rect) / 2, `poppler no longer shows the tick in ${old.name}`);
      else assert(changedPixels(before, after, { inside: old.rect }).count > 0, `poppler shows no tick in ${old.name}`);
    }
  }
  async function assertAllShown(saved: JudgedFile): Promise<void> {
    for (const filling of fillings) assertShown(await saved.words(filling.widget.pageIndex), filling);
  }

  await trial.attempt('fill, also after an undo', async () => {
    // A first round with the short texts alone, which is then undone, so that the second round
    // writes the same values over a history that was taken back.
    await fill(fillings.filter(({ value }) => TEXTS.includes(value!)));
    await trial.engine.call('core.gotoHistory', { docId, position: 0 });
    await fill();
    const [saved, now] = [await trial.save(), await list()];
    for (const filling of fillings) assertTaken(now, filling);
    // Compares with the engine's present list and not with the fillings, so a calculated field is
    // held to its new value.
    assertSameValues(await theirWidgets(saved), now);
    await assertPagesKept(saved);
    await assertAllShown(saved);
    await assertTicksShown(saved, now);
  });
  await trial.attempt('fill as a clerk does, and flatten', async () => {
    // Only text fields get another value; choices and ticks stay as in the other attempts.
    const likely = fillings.map(filling =>
      filling.widget.type === 'text' ? { widget: filling.widget, value: likelyValue(filling.widget) } : filling,
    );
    await fill(likely);
    const [saved, now] = [await trial.save(), await list()];
    for (const filling of likely) assertTaken(now, filling);
    assertSameValues(await theirWidgets(saved), now);
    for (const filling of likely) assertShown(await saved.words(filling.widget.pageIndex), filling);
    // Comes after the comparison of values, which needs the fields that flattening removes.
    await trial.act('forms.flatten', { docId });
    await assertReadable(await trial.save(), likely);
  });
  await trial.attempt('fill and reset', async () => {
    await fill();
    await trial.act('forms.reset', { docId });
    const [theirs, now] = [await theirWidgets(await trial.save()), await list()];
    assertSameValues(theirs, now);
    // Looks for the texts themselves, since a reset field need not be empty: it may go back to a
    // default.
    const kept = now.find(({ type, value }) => type === 'text' && [...TEXTS, PLAIN_TEXT, LONG_TEXT].includes(value));
    assert(!kept, `${kept?.name} still holds "${kept?.value}"`);
  });
  await trial.attempt('fill and flatten', async () => {
    await fill();
    await trial.act('forms.flatten', { docId });
    const saved = await trial.save();
    // `Tx` is PDF's type for text fields; other kinds are not looked for here.
    const left = (await theirWidgets(saved)).find(({ fieldType }) => fieldType === 'Tx');
    assert(!left, `${left?.fieldName} is still a field`);
    await assertPagesKept(saved);
    await assertAllShown(saved);
    await assertReadBySecondReader(saved);
  });
}

/** On every page, so that a form which we overlook is noticed. */
async function assertSameList({ original, info }: FileTrial, widgets: FormWidget[]): Promise<void> {
  if (info.incomplete) throw new Unjudged('The engine has said that it cannot read all of the file.');
  // Only the untouched file is excused this way. When pdf.js fails on a saved one, the attempt
  // counts as harmed.
  const theirs = await theirWidgets(original).catch(() => Promise.reject(new Unjudged('pdf.js cannot read the file.')));
  const ours = widgets.map(({ pageIndex, name }) => `${pageIndex} ${name}`);
  // Sorted, as the two may list in another order. Duplicates stay, so two widgets of one name on a
  // page must appear twice on both sides.
  assertEqual(ours.sort(), theirs.map(({ pageIndex, fieldName }) => `${pageIndex} ${fieldName}`).sort(), 'The fields differ');
}

function isFillable({ type, readOnly, hidden }: FormWidget): boolean {
  return !readOnly && !hidden && type !== 'button' && type !== 'signature';
}

/** One for each field. */
function fillingsOf(widgets: FormWidget[]): Filling[] {
  // The last widget of a name wins, at the place of the first: A1, B, A2 gives A2, B.
  const oneOfEach = [...new Map(widgets.filter(isFillable).map(widget => [widget.name, widget])).values()];
  let textCount = 0;
  return oneOfEach.map(widget => {
    // Takes none of TEXTS, so the count goes on with the next text field.
    if (widget.type === 'text' && widget.multiline && !widget.fontSize && !widget.maxLen) return { widget, value: LONG_TEXT };
    // The tenth such field and later ones get "Ab". With a `maxLen` of 3, "Привет" becomes "При";
    // 0 or none leaves the text whole.
    if (widget.type === 'text') return { widget, value: (TEXTS[textCount++] ?? PLAIN_TEXT).slice(0, widget.maxLen || undefined) };
    // A choice gets its last option, or no value when its list is empty. What has no options is
    // ticked.
    return widget.options ? { widget, value: widget.options.at(-1)?.value } : { widget, checked: true };
  });
}

function theirWidgets(file: JudgedFile): Promise<TheirWidget[]> {
  return file.ask(async document => {
    const widgets: TheirWidget[] = [];
    for (let pageIndex = 0; pageIndex < document.numPages; pageIndex++) {
      const all = await (await document.getPage(pageIndex + 1)).getAnnotations({ intent: 'any' });
      widgets.push(...all.filter(({ subtype }) => subtype === 'Widget').map(widget => ({ ...widget, pageIndex })));
    }
    return widgets;
  });
}

/** A field that is worked out from others may have another value by now. */
function assertTaken(widgets: FormWidget[], { widget, value = '', checked }: Filling): void {
  const now = widgets.find(({ id }) => id === widget.id)!;
  // Several chosen values are joined by commas, as `assertSameValues` does with those of pdf.js.
  const isTaken = checked ? now.checked : now.hasCalculation || (now.options ? now.values.join() : now.value) === value;
  assert(isTaken, `${widget.name} holds "${now.value}" after it was filled`);
}

/** Saving renumbers the widgets, so they are found by name; buttons are compared by which of them are on. */
function assertSameValues(all: TheirWidget[], widgets: FormWidget[]): void {
  for (const ours of widgets.filter(widget => widget.name && isFillable(widget))) {
    // One entry for each widget of that name on the page, as a group of buttons has several.
    const theirs = all
      .filter(({ pageIndex, fieldName }) => pageIndex === ours.pageIndex && fieldName === ours.name)
      .map(({ fieldValue }) => [fieldValue ?? ''].flat().join());
    assert(theirs.length > 0, `pdf.js does not find ${ours.name}`);
    const complaint = `pdf.js reads "${theirs}" in ${ours.name}, we "${ours.value}"`;
    // MuPDF takes all names for UTF-8, pdf.js for single bytes.
    const states = theirs.flatMap(state => [state, Buffer.from(state, 'latin1').toString()]);
    // One matching entry is enough for a button that is on. For one that is off, pdf.js is only
    // compared when the field's value is "Off": otherwise another button of the group may be on.
    if (ours.checked) assert(states.includes(ours.exportValue!) || states.includes(ours.onState!), complaint);
    else if (ours.onState) assert(ours.value !== 'Off' || theirs.every(value => ['', 'Off'].includes(value)), complaint);
    else
      assert(
        theirs.every(value => value === (ours.options ? ours.values.join() : ours.value)),
        complaint,
      );
  }
}

/** pdf.js puts blanks between letters that stand in cells, and a field's number format puts signs between its digits. */
const squeezed = (text: string) => text.normalize().replace(/[\s.,]/g, '');

/**
 * A field without width or height has no place where its text could be seen, and a password isn't
 * shown as typed.
 */
function isShownAsText({ widget: { type, password, rect, hidden } }: Filling): boolean {
  return type === 'text' && !password && !hidden && rect[0] !== rect[2] && rect[1] !== rect[3];
}

function assertShown(words: Word[], filling: Filling): void {
  if (!isShownAsText(filling)) return;
  const { widget, value } = filling;
  const [left, top, right, bottom] = widget.rect;
  // Any overlap counts, since a word may reach beyond the field: a word from x 10 to 60 belongs to
  // a field from 50 to 90 if their heights overlap too.
  const inside = words.filter(({ box }) => box[0] < right && box[2] > left && box[1] < bottom && box[3] > top);
  const letters = lettersOf(inside.map(word => word.text).join(''));
  assert(
    [...lettersOf(value!)].every(letter => letters.includes(letter)),
    `poppler finds "${letters}" in ${widget.name}, not "${value}"`,
  );
}
