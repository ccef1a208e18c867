// A protected file may leave its XMP metadata unencrypted. MuPDF decrypts them all the same, and would save the resulting noise.
import type { PDFDocument } from 'mupdf';
import { attempt } from '../../mupdf/attempt';
import { destroyAfter } from '../../mupdf/destroyAfter';
import { readObjects } from '../../mupdf/objects/readObjects';
import { n } from '../base/pdfObjects';

/** Older protections encrypt everything, whatever they say. */
const FIRST_VERSION_WITH_CHOICE = 4;

/** Takes such metadata into memory as they are stored. */
export function readClearMetadata(pdf: PDFDocument): void {
  const encrypt = pdf.getTrailer().get('Encrypt');
  const encryptsMetadata = encrypt.get('EncryptMetadata');
  if (n(encrypt.get('V')) < FIRST_VERSION_WITH_CHOICE || !encryptsMetadata.isBoolean() || encryptsMetadata.asBoolean()) return;

  readObjects(pdf); // a repair that came later would bring the noise back
  const metadata = pdf.getTrailer().get('Root', 'Metadata');
  if (!metadata.isStream()) return;
  const filter = metadata.get('Filter');
  metadata.put('Filter', 'Crypt'); // MuPDF leaves the decrypting of such a stream to the filter, which a raw read passes by
  const stored = attempt(() => metadata.readRawStream());
  if (filter.isNull()) metadata.delete('Filter');
  else metadata.put('Filter', filter);
  if (stored) destroyAfter(stored, () => metadata.writeRawStream(stored));
}
