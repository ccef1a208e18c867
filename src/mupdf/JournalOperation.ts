// An operation of MuPDF's undo journal that can be taken back without a trace.
//
// MuPDF throws the steps that could be redone away as soon as an operation alters something, also one that fails in the end.
// No call prevents that, so those steps are unhooked from its list, in its memory, until the outcome is known.
import type { PDFDocument } from 'mupdf';
import { lib } from './library';

/** Where the pointers lie, in bytes, in the C structures of mupdf 1.28.1. The tests of changes fail when an update moves them. */
const OFFSET = { journalInDocument: 65988, firstInJournal: 0, currentInJournal: 4, nextInStep: 4 };

export class JournalOperation {
  private readonly positionBefore: number;
  private readonly laterSteps: number;

  /** Begins the operation. The journal must be on, and no other operation open. */
  constructor(
    private readonly pdf: PDFDocument,
    label: string,
  ) {
    this.positionBefore = pdf.getJournal().position;
    this.laterSteps = this.swapLaterSteps(0);
    pdf.beginOperation(label);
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
    this.pdf.endOperation();
    return this.pdf.getJournal().position !== this.positionBefore;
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
    lib.HEAPU32[hook >>> 2] = steps;
    return former;
  }
}

function pointerAt(address: number): number {
  return lib.HEAPU32[address >>> 2]!;
}
