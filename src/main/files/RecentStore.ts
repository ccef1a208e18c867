// The recently opened files, each with a picture of its first page and the view that the user last had of it.
import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { FileHandle, RecentFile, ViewState } from '../../shared/files';
import { Queue } from '../../shared/Queues';
import { viewState as viewSchema } from '../../shared/requests';
import { beginsWith, PNG_SIGNATURE } from './bytes';
import { deleteFiles, inTime, makePrivateFolder, namesIn } from './disk';
import type { FileStore } from './FileStore';
import { isRecord, readJSON, writeJSON } from './jsonFile';
import { saveAtomically } from './writing/saveAtomically';

/** A row of recent.json. */
interface RecentEntry {
  path: string;
  lastOpened: number;
  /** A file name in the folder of the thumbnails. */
  thumbnail?: string;
  viewState?: ViewState;
}

const MOST_ROWS = 24;
const MOST_THUMBNAIL_BYTES = 2_000_000;

export class RecentStore {
  /** Every change reads the whole list and writes it back, so they run one at a time. */
  private readonly queue = new Queue();
  private readonly listPath: string;
  private readonly thumbnailFolder: string;

  constructor(
    userData: string,
    private readonly files: FileStore,
  ) {
    this.listPath = join(userData, 'recent.json');
    this.thumbnailFolder = join(userData, 'thumbnails');
  }

  /** Newest first. A file that is gone, or whose drive is silent, is left out but keeps its row: the drive may come back. */
  async recent(): Promise<RecentFile[]> {
    const rows = await this.queue.run(() => this.rows());
    const described = await Promise.all(rows.map(row => inTime(this.describe(row), null).catch(() => null)));
    return described.filter(row => row !== null);
  }

  /** How the user last saw the file. */
  async viewOf(handle: FileHandle): Promise<ViewState | undefined> {
    const path = this.files.path(handle);
    return (await this.queue.run(() => this.rows())).find(row => row.path === path)?.viewState;
  }

  async touchRecent(handle: FileHandle): Promise<void> {
    const path = this.files.path(handle);
    await this.change(rows => [
      { ...rows.find(row => row.path === path), path, lastOpened: Date.now() },
      ...rows.filter(row => row.path !== path),
    ]);
  }

  async setView(handle: FileHandle, viewState: ViewState): Promise<void> {
    const path = this.files.path(handle);
    await this.change(rows =>
      rows.some(row => row.path === path)
        ? withChange(rows, path, { viewState })
        : [{ path, lastOpened: Date.now(), viewState }, ...rows],
    );
  }

  async removeRecent(handle: FileHandle): Promise<void> {
    const path = this.files.path(handle);
    await this.change(rows => rows.filter(row => row.path !== path));
  }

  /** A picture of a file that has no row is not kept. */
  async setThumbnail(handle: FileHandle, png: Uint8Array): Promise<void> {
    if (png.length > MOST_THUMBNAIL_BYTES) throw new Error('Thumbnail is too large.');
    const path = this.files.path(handle);
    const thumbnail = `${handle}.png`;
    await this.change(async rows => {
      await makePrivateFolder(this.thumbnailFolder);
      await saveAtomically(join(this.thumbnailFolder, thumbnail), png, verifyPng);
      return withChange(rows, path, { thumbnail });
    });
  }

  /** For a picture that shows what the file no longer shows to everyone. Fails when it could not be deleted. */
  deleteThumbnail(path: string): Promise<void> {
    return this.queue.run(async () => {
      const rows = await this.rows();
      const thumbnail = rows.find(row => row.path === path)?.thumbnail;
      if (!thumbnail) return;
      await deleteFiles(this.thumbnailFolder, [thumbnail]);
      await writeJSON(this.listPath, withChange(rows, path, { thumbnail: undefined })).catch(() => {}); // a name without its file is no picture
    });
  }

  /** Deletes the pictures that an earlier run left behind. */
  tidy(): Promise<void> {
    return this.queue.run(async () => this.deleteThumbnailsBeyond(await this.rows()));
  }

  private change(changed: (rows: RecentEntry[]) => RecentEntry[] | Promise<RecentEntry[]>): Promise<void> {
    return this.queue.run(async () => {
      const rows = (await changed(await this.rows())).slice(0, MOST_ROWS);
      await writeJSON(this.listPath, rows);
      await this.deleteThumbnailsBeyond(rows).catch(() => {});
    });
  }

  private async deleteThumbnailsBeyond(rows: RecentEntry[]): Promise<void> {
    const unnamed = (await namesIn(this.thumbnailFolder)).filter(name => !rows.some(row => row.thumbnail === name));
    await deleteFiles(this.thumbnailFolder, unnamed);
  }

  private async rows(): Promise<RecentEntry[]> {
    const stored = await readJSON(this.listPath, []);
    return Array.isArray(stored) ? stored.filter(isRow).map(withSoundView) : [];
  }

  private async describe({ path, lastOpened, thumbnail, viewState }: RecentEntry): Promise<RecentFile> {
    const descriptor = await this.files.descriptor(path);
    const png = thumbnail && (await readFile(join(this.thumbnailFolder, thumbnail), 'base64').catch(() => undefined));
    return {
      ...descriptor,
      lastOpened,
      ...(png && { thumbnail: `data:image/png;base64,${png}` }),
      ...(viewState && { viewState }),
    };
  }
}

function withChange(rows: RecentEntry[], path: string, change: Partial<RecentEntry>): RecentEntry[] {
  return rows.map(row => (row.path === path ? { ...row, ...change } : row));
}

/** The name of a thumbnail is read and deleted, so it must not lead out of its folder. */
function isRow(value: unknown): value is RecentEntry {
  if (!isRecord(value) || typeof value.path !== 'string') return false;
  return value.thumbnail === undefined || (typeof value.thumbnail === 'string' && basename(value.thumbnail) === value.thumbnail);
}

/** No page could be drawn in a view that makes no sense. */
function withSoundView(row: RecentEntry): RecentEntry {
  return { ...row, viewState: viewSchema.safeParse(row.viewState).data };
}

function verifyPng(written: Buffer): void {
  if (!beginsWith(written, PNG_SIGNATURE)) throw new Error('Invalid PNG thumbnail.');
}
