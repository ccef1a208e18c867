// An operation of MuPDF's undo journal that can be taken back without a trace.
//
// MuPDF throws the steps that could be redone away as soon as an operation alters something, also one that fails in the end.
// No call prevents that, so those steps are unhooked from its list, in its memory, until the outcome is known.
//
// At each alteration it also looks through all objects that the operation has touched so far. With thousands of them that
// takes minutes, so that list is put aside whenever it has grown long, and put together again in the end.
import type { PDFDocument } from 'mupdf';
import { lib } from '../library';

/** Where the pointers lie, in bytes, in the C structures of mupdf 1.28.1. The tests of changes fail when an update moves them. */
const OFFSET = {
  journalInDocument: 65988,
  firstInJournal: 0,
  currentInJournal: 4,
  openInJournal: 16,
  nextInStep: 4,
  firstTouched: 12,
  lastTouched: 16,
};
/** An object that a step has touched, as it was before. */
const TOUCHED = { next: 0, previous: 4, number: 8, object: 16, stream: 20 };

/** All operations also work with 1. */
const LONG_LIST = 200;

const openOperations = new WeakMap<PDFDocument, JournalOperation>();

/** To be called in loops that alter many objects. Outside an operation it does nothing. */
export function spareLongLists(pdf: PDFDocument): void {
  openOperations.get(pdf)?.putListAside();
}

/** The first and the last of a list of touched objects. */
type List = [first: number, last: number];

export class JournalOperation {
  private readonly positionBefore: number;
  private readonly laterSteps: number;
  private readonly aside: List[] = [];

  /** Begins the operation. The journal must be on, and no other operation open. */
  constructor(
    private readonly pdf: PDFDocument,
    label: string,
  ) {
    this.positionBefore = pdf.getJournal().position;
    this.laterSteps = this.swapLaterSteps(0);
    pdf.beginOperation(label);
    openOperations.set(pdf, this);
  }

  putListAside(): void {
    const step = this.openStep();
    const list: List = [pointerAt(step + OFFSET.firstTouched), pointerAt(step + OFFSET.lastTouched)];
    let entry = list[0];
    for (let left = LONG_LIST; entry && left > 0; left--) entry = pointerAt(entry + TOUCHED.next);
    if (!entry) return;
    this.aside.push(list);
    setList(step, [0, 0]);
  }

  /** What was altered becomes a step, in place of those that could be redone. When nothing was, they stay. */
  end(): void {
    const isStep = this.close();
    this.swapLaterSteps(this.laterSteps);
    if (isStep && this.laterSteps) this.dropLaterSteps();
  }

  /**
   * Ends and undoes the operation. MuPDF's `abandonOperation` restores the objects, but not what it has derived from them:
   * pages would stay in the order, and keep the annotations, that the operation gave them.
   */
  takeBack(): void {
    if (this.close()) {
      this.pdf.undo();
      this.dropLaterSteps();
    }
    this.swapLaterSteps(this.laterSteps);
  }

  /** True when the operation has become a step. */
  private close(): boolean {
    openOperations.delete(this.pdf);
    this.joinLists();
    this.pdf.endOperation();
    return this.pdf.getJournal().position !== this.positionBefore;
  }

  /** Of an object that is in several lists, the first knows how it was before the operation. */
  private joinLists(): void {
    if (!this.aside.length) return;
    const step = this.openStep();
    const seen = new Set<number>();
    let [first, last]: List = [0, 0];
    for (const [start] of [...this.aside, [pointerAt(step + OFFSET.firstTouched)]]) {
      for (let entry = start!, next; entry; entry = next) {
        next = pointerAt(entry + TOUCHED.next);
        const number = pointerAt(entry + TOUCHED.number);
        if (seen.has(number)) {
          free(entry);
          continue;
        }
        seen.add(number);
        setPointer(entry + TOUCHED.previous, last);
        setPointer(entry + TOUCHED.next, 0);
        if (last) setPointer(last + TOUCHED.next, entry);
        first ||= entry;
        last = entry;
      }
    }
    setList(step, [first, last]);
  }

  private openStep(): number {
    return pointerAt(pointerAt(this.pdf.pointer + OFFSET.journalInDocument) + OFFSET.openInJournal);
  }

  /** The only way to have MuPDF free them is to alter something. */
  private dropLaterSteps(): void {
    this.pdf.beginOperation('');
    this.pdf.getTrailer().get('Root').put('Type', 'Catalog');
    this.pdf.abandonOperation();
  }

  /** Hooks a chain of steps (0: none) behind the current one, and answers the chain that hung there. */
  private swapLaterSteps(steps: number): number {
    const journal = pointerAt(this.pdf.pointer + OFFSET.journalInDocument);
    const current = pointerAt(journal + OFFSET.currentInJournal);
    const hook = current ? current + OFFSET.nextInStep : journal + OFFSET.firstInJournal;
    const former = pointerAt(hook);
    setPointer(hook, steps);
    return former;
  }
}

function free(entry: number): void {
  lib._wasm_pdf_drop_obj(pointerAt(entry + TOUCHED.object));
  lib._wasm_drop_buffer(pointerAt(entry + TOUCHED.stream));
  lib._wasm_free(entry);
}

function setList(step: number, [first, last]: List): void {
  setPointer(step + OFFSET.firstTouched, first);
  setPointer(step + OFFSET.lastTouched, last);
}

function setPointer(address: number, value: number): void {
  lib.HEAPU32[address >>> 2] = value;
}

function pointerAt(address: number): number {
  return lib.HEAPU32[address >>> 2]!;
}
