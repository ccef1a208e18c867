// Files to open and menu commands, on their way to the interface. They wait here until it has asked `startup`.
import type { FileDescriptor } from '../../shared/files';
import { inTime } from '../files/disk';
import type { Stores } from '../files/stores';
import type { MainWindow } from './MainWindow';

export class Deliveries {
  private readonly pendingCommands: string[] = [];
  /** Batches leave one at a time, in the order in which they were started. */
  private delivery = Promise.resolve();

  constructor(
    private readonly mainWindow: MainWindow,
    private readonly stores: Stores,
    private readonly pendingPaths: string[],
  ) {}

  openPaths(paths: string[]): void {
    this.pendingPaths.push(...paths);
    this.mainWindow.show();
    this.delivery = this.delivery.then(() => this.deliverBatch()).catch(console.error);
  }

  sendMenuCommand(command: string): void {
    if (this.mainWindow.rendererReady) return this.mainWindow.send('menu-command', command);
    this.pendingCommands.push(command);
    this.mainWindow.show();
  }

  /** The files with which the interface starts, after `first`. From now on it gets them as events. */
  async takeAtStartup(first: FileDescriptor[]): Promise<FileDescriptor[]> {
    const files = [...first];
    while (this.pendingPaths.length) files.push(...(await this.describePending()));
    this.stores.rememberRecent(files.map(file => file.handle));
    this.mainWindow.rendererReady = this.mainWindow.current !== undefined;
    // After the answer has left.
    setImmediate(() => {
      for (const command of this.pendingCommands.splice(0)) this.sendMenuCommand(command);
    });
    return files;
  }

  private async deliverBatch(): Promise<void> {
    if (!this.mainWindow.rendererReady) return;
    const files = await this.describePending();
    if (!files.length) return;
    this.mainWindow.send('open-files', files);
    this.stores.rememberRecent(files.map(file => file.handle));
  }

  /**
   * A path that is missing, a folder or of another kind is dropped without a word. One on a drive that is slow to answer is
   * handed over all the same: the window then opens the file, or tells that the drive is silent.
   */
  private async describePending(): Promise<FileDescriptor[]> {
    const { files } = this.stores;
    const results = await Promise.allSettled(
      this.pendingPaths.splice(0).map(async path => (await inTime(files.descriptor(path), null)) ?? files.undescribed(path)),
    );
    return results.flatMap(result => (result.status === 'fulfilled' ? [result.value] : []));
  }
}
