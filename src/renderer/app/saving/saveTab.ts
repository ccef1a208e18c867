// Saving a document: the engine makes the bytes, the main process writes them, and then the tab follows.
import { OBJECTS_LEFT_OUT, type DocumentInfo, type EncryptionDecision } from '../../../shared/documents';
import { pdfNameOf } from '../../../shared/fileNames';
import type { SaveResult } from '../../../shared/operations/core';
import { unappliedMarksText } from '../../../shared/plural';
import type { Payload } from '../../../shared/requests';
import { bridge } from '../../bridge';
import { errorText } from '../../kit/errorText';
import { engine, queueOf } from '../../state/engine';
import { host } from '../../state/host';
import { showWhileLong } from '../../state/longWork';
import { awaitsSave, bytesAreMade, isUndone, saveBegins, saveEnds } from '../../state/removals';
import { saveProtection } from '../../state/saveProtection';
import { activeTab, documentRef, tabFor, updateInfo, updateTab } from '../../state/store';
import type { DocumentTab } from '../../state/types';
import { toast, useUI } from '../../state/ui';
import { confirmUnexpected } from '../questions';
import { askProtection, inPlainWords } from './askProtection';
import { earlierWork } from './earlierWork';
import { restingAfterSave, withFewerRecoveryCopies } from './recoveryCopies';

/** The document as it was when its save was asked for. */
interface Content {
  revision: number;
  encryption: EncryptionDecision | undefined;
  wasRedacted: boolean;
  made: Promise<SaveResult>;
}

interface Save {
  saveAs: boolean;
  /** The document's entry in `saveProtection` when it was asked for. */
  protection: EncryptionDecision | undefined;
  /** None while the user is asked about the protection. */
  content?: Content;
  /** Until then it waits for an earlier one. */
  isWriting?: boolean;
  done?: Promise<boolean>;
  whenAnswered?(): void;
}

const NOTHING_SAVED = 'Nothing was saved.';

/** The latest save of each document. */
const underWay = new Map<string, Save>();

/**
 * False when the user cancelled. One save of a document writes at a time, and none writes what was changed after it was asked for.
 * `whenAnswered` is told when the protection is known: what follows may take long.
 */
export async function saveTab({ info: { docId } }: DocumentTab, saveAs = false, whenAnswered?: () => void): Promise<boolean> {
  const own: Save = { saveAs, protection: saveProtection.get(docId), whenAnswered };
  const isSaved = await queueOf(docId).save(() => {
    const earlier = underWay.get(docId);
    // Whoever started the earlier save tells of its failure.
    if (earlier && joins(docId, own, earlier)) return earlier.done!.catch(() => false);
    underWay.set(docId, own);
    own.done = save(docId, own, earlier).finally(() => underWay.get(docId) === own && underWay.delete(docId));
    return own.done;
  });
  return isSaved ?? tellOfRefusedText();
}

/** One that still waits writes the newer content instead of its own: of a large document, two copies in memory are enough. */
function joins(docId: string, own: Save, earlier: Save): boolean {
  if (earlier.protection !== own.protection || (own.saveAs && !earlier.saveAs)) return false;
  if (!earlier.content || earlier.content.revision === tabFor(docId)?.info.revision) return true;
  if (earlier.isWriting) return false;
  earlier.content = contentNow(docId, earlier.content.encryption);
  return true;
}

function contentNow(docId: string, encryption: EncryptionDecision | undefined): Content {
  // Since the question about the protection, an undo step may have begun, of which the file must not hold a half.
  const bytes = queueOf(docId).follow(() => engine.call('core.save', { docId, encryption }));
  const made = restingAfterSave(docId, bytes);
  made.catch(() => {}); // told when it is to be written
  return { revision: tabFor(docId)!.info.revision, encryption, wasRedacted: awaitsSave(docId), made };
}

/** Its editor has said why, which reads as if the rest had been saved. */
function tellOfRefusedText(): false {
  const why = useUI.getState().toast;
  if (!why.endsWith(NOTHING_SAVED)) toast(`${why} ${NOTHING_SAVED}`.trim());
  return false;
}

async function save(docId: string, own: Save, earlier: Save | undefined): Promise<boolean> {
  const tab = tabFor(docId);
  if (!tab) return false;
  const isEarlierSaved = earlier?.done!.catch(() => false) ?? true;
  // A second question about the protection would end the one that is open.
  if (earlier && !earlier.content && !(await isEarlierSaved)) return false;
  const known = saveProtection.get(docId) ?? earlier?.content?.encryption;
  const decision = known ?? (tab.info.encrypted ? await askProtection(docId, Boolean(tab.recoverySourceId)) : undefined);
  if (decision === null) return false;
  own.whenAnswered?.();
  own.content = contentNow(docId, decision);
  if (!(await isEarlierSaved)) return false;
  own.isWriting = true;
  const { content } = own;
  const writing = () => showWhileLong('Saving…', write(tabFor(docId) ?? tab, own.saveAs, content));
  const isSaved = await withFewerRecoveryCopies(docId, writing);
  if (isSaved && content.wasRedacted && !awaitsSave(docId)) await offerToDeleteOlderWork(docId);
  return isSaved;
}

/** What an earlier session has left unsaved of the same file still holds what was removed now, but also work that is in no file. */
async function offerToDeleteOlderWork(docId: string): Promise<void> {
  const file = tabFor(docId)?.file;
  const older = (await earlierWork().catch(() => [])).filter(({ originalHandle }) => originalHandle === file?.handle);
  if (!file || !older.length) return;
  const question =
    `Changes to ${file.name} that an earlier session left unsaved are still kept on this computer, ` +
    'and may show what you have just removed. Delete them?';
  if (await confirmUnexpected(question)) await Promise.all(older.map(({ id }) => bridge.recovery.delete(id)));
  else toast(`The changes to ${file.name} that an earlier session left unsaved are still kept.`);
}

async function write(tab: DocumentTab, saveAs: boolean, { encryption, wasRedacted, made }: Content): Promise<boolean> {
  const { docId } = tab.info;
  let isPermanent = false;
  saveBegins(docId, wasRedacted);
  try {
    const saved = await made.catch(error => Promise.reject(inPlainWords(error)));
    if (saved.incomplete && !tab.info.incomplete) tellOfLeftOutObjects(tab.info);
    const redactionApplied = bytesAreMade(docId, (tabFor(docId)?.info.revision ?? 0) > saved.revision);
    const file = await bridge.saveFile({ ...saveRequest(tab, saved, saveAs, encryption), redactionApplied });
    if (!file) return false;

    updateTab(docId, { file, wasSaved: true });
    if (encryption) adoptProtection(docId, encryption);
    // The file is written: a copy that can't be deleted is only offered once more.
    if (tab.recoverySourceId) await bridge.recovery.delete(tab.recoverySourceId).catch(console.error);
    await engine.call('core.markSaved', { docId, revision: saved.revision, encryption });

    const history = redactionApplied ? await clearHistory(docId) : undefined;
    isPermanent = history?.cleared ?? false;
    host.emitDocument('saved', documentRef(tabFor(docId) ?? tab));
    const more = [history?.sentence, saved.marks && unappliedMarksText(saved.marks)].filter(Boolean);
    // Who looks at another document by now would take that for the saved one.
    const told = `Saved ${file.name}${activeTab()?.info.docId === docId ? '' : ', which is in another tab'}`;
    toast(more.length ? [`${told}.`, ...more].join(' ') : told);
    return true;
  } finally {
    saveEnds(docId, isPermanent);
  }
}

function saveRequest(
  { file, info, recoverySourceId, wasSaved }: DocumentTab,
  { bytes, pageCount, revision, incomplete }: SaveResult,
  saveAs: boolean,
  encryption?: EncryptionDecision,
): Payload<'save-file'> {
  const isImage = file.kind === 'image';
  // The file holds what the document lacks, or can't keep: the picture, a valid signature, what could not be read. Our own copy doesn't.
  const isWorthKeeping = info.hasSignatures || Boolean(recoverySourceId) || isImage || Boolean(incomplete || info.incomplete);
  return {
    handle: file.handle || undefined,
    bytes,
    expectedPageCount: pageCount,
    saveAs: saveAs || !file.handle || (isWorthKeeping && !wasSaved),
    suggestedName: pdfNameOf(file.name),
    hasSignatures: info.hasSignatures && !wasSaved,
    copiedAt: recoverySourceId && !wasSaved ? file.lastModified : undefined,
    recoveryId: info.docId,
    savedRevision: revision,
    verificationPassword: encryption?.mode === 'remove' ? undefined : encryption?.userPassword,
  };
}

/** In a large file the damage may be met only now. */
function tellOfLeftOutObjects({ docId, notices = [] }: DocumentInfo): void {
  updateInfo(docId, { repaired: true, incomplete: true, notices: [...notices, OBJECTS_LEFT_OUT] });
}

function adoptProtection(docId: string, decision: EncryptionDecision): void {
  // An entry that is there is this decision, or a newer one that waits for its own save.
  if (!saveProtection.has(docId)) saveProtection.set(docId, decision);
  updateInfo(docId, { encrypted: decision.mode !== 'remove' });
}

/** Undo must not bring back what a redaction has removed. A failure here doesn't make the save a failed one. */
async function clearHistory(docId: string): Promise<{ cleared: boolean; sentence: string } | undefined> {
  try {
    return await queueOf(docId).change(async () => {
      // Who has undone it meanwhile has the content on the screen again, and not in this file.
      if (isUndone(docId)) return undefined;
      await engine.call('core.clearHistory', { docId });
      return { cleared: true, sentence: 'Undo history cleared so the removed content cannot be recovered.' };
    });
  } catch (error) {
    return { cleared: false, sentence: `The undo history still holds the removed content: ${errorText(error)}` };
  }
}
