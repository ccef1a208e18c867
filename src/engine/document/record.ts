// What a worker keeps of each open document.
import type { PDFDocument, PDFPage } from 'mupdf';
import type { JournalOperation } from '../../mupdf/objects/JournalOperation';
import type { Journal } from '../../shared/documents';
import { invalidateFontCache } from '../fonts/resolveFont';
import { DisplayLists } from './DisplayLists';
import { readLayersAnew } from './layerVisibility';
import type { Protection } from './protection';
import { PageReadings, type Altered } from './readings';

export interface Transaction {
  label: string;
  operation: JournalOperation;
  /** One for each of its changes. */
  altered: Altered[];
  /** MuPDF cannot read its journal while an operation is open, so this one stands in for it. */
  beforeJournal: Journal;
}

export interface DocumentRecord extends Protection {
  /** A checkpoint replaces it: never keep it from one call to the next. */
  pdf: PDFDocument;
  /** Loads a page without reporting it, and without refusing a blocked one. */
  loadPage(index: number): PDFPage;
  /** The number of the next object to be read in idle time; 0 when there is none. */
  unread: number;
  /** Whether MuPDF had repaired the file when we last looked. */
  knownRepaired: boolean;
  /** When it was last saved with a change. The file tells that date, while the document holds the one before. */
  modified?: Date;
  /** Pages or objects of the file could not be read, so a save lacks them. Not known until all of it was read. */
  incomplete?: boolean;

  objectToPageId: Map<number, number>;
  pageIdToIndex: Map<number, number>;
  nextPageId: number;

  /** The ids of the pages that must not be run, and the content marks that they had when they were given up. */
  blocked: Set<number>;
  blockedContent: Map<number, string>;
  contentMarks: Map<number, string>;
  readings: PageReadings;
  displayLists: DisplayLists;
  /** The sizes of the attached files that state none, and had to be unpacked for it. */
  measuredSizes: Map<string, number>;

  revision: number;
  /** One id for each position of the journal. The document is dirty while the current one is not the saved one. */
  stateIds: number[];
  savedStateId: number;
  stateIdByRevision: Map<number, number>;
  /** By each step of the journal, from the first on. */
  alteredBySteps: Altered[][];
  /** The object count at which the journal started: undo can take no object below it away. None before the first change. */
  baseObjects?: number;
  transaction?: Transaction;
  /** A checkpoint has dropped the history, and no result has told of it yet. */
  droppedHistory: boolean;
  /** After a checkpoint has failed: how many changes pass before the next try. */
  checkpointPause: number;
}

export const NEVER_SAVED = -1;
const EVERYTHING: Altered = { pages: 'all', part: 'content' };
let nextStateId = 1;

export const newStateId = (): number => nextStateId++;

export function createRecord(pdf: PDFDocument, protection: Protection, unsaved: boolean): DocumentRecord {
  const stateId = newStateId();
  return {
    ...protection,
    pdf,
    loadPage: pdf.loadPage.bind(pdf),
    unread: 0,
    knownRepaired: pdf.wasRepaired(),
    objectToPageId: new Map(),
    pageIdToIndex: new Map(),
    nextPageId: 1,
    blocked: new Set(),
    blockedContent: new Map(),
    contentMarks: new Map(),
    readings: new PageReadings(),
    displayLists: new DisplayLists(),
    measuredSizes: new Map(),
    revision: 0,
    stateIds: [stateId],
    savedStateId: unsaved ? NEVER_SAVED : stateId,
    stateIdByRevision: new Map([[0, stateId]]),
    alteredBySteps: [],
    droppedHistory: false,
    checkpointPause: 0,
  };
}

/** After a change. The pages that it names no longer show what was read of them, and the layers may be others. */
export function forgetAltered(record: DocumentRecord, altered: Altered[]): void {
  record.displayLists.clear();
  invalidateFontCache(record.pdf);
  if (readLayersAnew(record.pdf)) record.readings.drop(EVERYTHING);
  for (const change of altered) record.readings.drop(change);
}

/** After the document has become another one in ways that no operation has named. */
export function forgetPageContent(record: DocumentRecord): void {
  forgetAltered(record, [EVERYTHING]);
  record.contentMarks.clear();
}
