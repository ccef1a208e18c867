// --forms: a form is listed as pdf.js lists it, and other readers see what is filled in, reset and flattened.
import assert from 'node:assert/strict';
import type { FormWidget, SetFieldValueRequest } from '../../../src/shared/operations/forms';
import type { FileTrial } from '../frame/FileTrial';
import type { JudgedFile } from '../frame/JudgedFile';
import { assertSamePixels } from '../frame/Picture';

type Filling = { widget: FormWidget } & Pick<SetFieldValueRequest, 'value' | 'checked'>;

const TEXTS = ['Łódź', 'Привет', 'Việt'];

export async function checkForms(trial: FileTrial): Promise<void> {
  const { docId } = trial;
  const list = async () => (await trial.engine.call('forms.list', { docId })).widgets;
  const widgets = await list();
  if (!widgets.length) return;
  const pageIndexes = [...new Set(widgets.map(widget => widget.pageIndex))];
  const onPage = (pageIndex: number) => widgets.filter(widget => widget.pageIndex === pageIndex);
  const fillings = fillingsOf(widgets);

  async function fill(): Promise<void> {
    for (const { widget, ...value } of fillings)
      await trial.act('forms.setValue', { docId, pageId: widget.pageId, id: widget.id, ...value });
  }
  async function assertPagesKept(saved: JudgedFile): Promise<void> {
    for (const pageIndex of pageIndexes) {
      const [before, after] = [await (await trial.unchanged()).picture(pageIndex), await saved.picture(pageIndex)];
      assertSamePixels(before, after, `Page ${pageIndex + 1} has changed beside its fields`, {
        outside: onPage(pageIndex).map(({ rect }) => rect),
        tolerance: 80,
      });
    }
  }
  async function assertValuesAgree(saved: JudgedFile): Promise<void> {
    const now = await list();
    for (const pageIndex of pageIndexes) await assertSameValues(saved, now, pageIndex);
  }

  await trial.attempt('list', async () => {
    for (const pageIndex of pageIndexes) {
      const theirs = (await theirWidgets(trial.original, pageIndex)).map(({ fieldName }) => fieldName);
      const ours = onPage(pageIndex).map(({ name }) => name);
      assert.equal(ours.sort().join(), theirs.sort().join());
    }
  });
  await trial.attempt('fill', async () => {
    await fill();
    const saved = await trial.save();
    await assertValuesAgree(saved);
    await assertPagesKept(saved);
  });
  await trial.attempt('fill and reset', async () => {
    await fill();
    await trial.act('forms.reset', { docId });
    await assertValuesAgree(await trial.save());
  });
  await trial.attempt('fill and flatten', async () => {
    await fill();
    await trial.act('forms.flatten', { docId });
    const saved = await trial.save();
    await assertPagesKept(saved);
    for (const pageIndex of pageIndexes) {
      const words = await saved.words(pageIndex);
      for (const filling of fillings) if (filling.widget.pageIndex === pageIndex) assertShown(words, filling);
    }
  });
}

function isFillable({ type, readOnly, hidden }: FormWidget): boolean {
  return !readOnly && !hidden && type !== 'button' && type !== 'signature';
}

/** One for each field. */
function fillingsOf(widgets: FormWidget[]): Filling[] {
  const oneOfEach = [...new Map(widgets.filter(isFillable).map(widget => [widget.name, widget])).values()];
  let textCount = 0;
  return oneOfEach.map(widget => {
    if (widget.type === 'text') return { widget, value: (TEXTS[textCount++] ?? 'Ab').slice(0, widget.maxLen || undefined) };
    return widget.options ? { widget, value: widget.options.at(-1)?.value } : { widget, checked: true };
  });
}

async function theirWidgets(file: JudgedFile, pageIndex: number) {
  const all = await file.ask(async document => (await document.getPage(pageIndex + 1)).getAnnotations({ intent: 'any' }));
  return all.filter(({ subtype }) => subtype === 'Widget');
}

/** Saving renumbers the widgets, so they are found by name; buttons are compared by which of them are on. */
async function assertSameValues(saved: JudgedFile, widgets: FormWidget[], pageIndex: number): Promise<void> {
  const all = await theirWidgets(saved, pageIndex);
  for (const ours of widgets.filter(widget => widget.pageIndex === pageIndex && widget.name && isFillable(widget))) {
    const theirs = all
      .filter(({ fieldName }) => fieldName === ours.name)
      .map(({ fieldValue }) => [fieldValue ?? ''].flat().join());
    const complaint = `pdf.js reads "${theirs}" in ${ours.name}, we "${ours.value}"`;
    if (ours.checked) assert(theirs.includes(ours.exportValue!) || theirs.includes(ours.onState!), complaint);
    else if (ours.onState) assert(ours.value !== 'Off' || theirs.every(value => ['', 'Off'].includes(value)), complaint);
    else
      assert(
        theirs.every(value => value === (ours.options ? ours.values.join() : ours.value)),
        complaint,
      );
  }
}

function assertShown(words: Awaited<ReturnType<JudgedFile['words']>>, { widget, value }: Filling): void {
  const [left, top, right, bottom] = widget.rect;
  if (widget.type !== 'text' || widget.password || right === left || top === bottom) return;
  const inside = words.filter(({ box }) => box[0] < right && box[2] > left && box[1] < bottom && box[3] > top);
  const letters = inside.map(word => word.text).join('');
  assert(
    [...value!].every(letter => letters.includes(letter)),
    `poppler finds "${letters}" in ${widget.name}, not "${value}"`,
  );
}
