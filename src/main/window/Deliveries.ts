// Files to open and menu commands, on their way to the interface. They wait here until it has asked `startup`.
import type { FileDescriptor } from '../../shared/files';
import { errorCodeOf, inTime, unlessMissing } from '../files/disk';
import type { Stores } from '../files/stores';
import { hasUnreadableName } from '../plainFailure';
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
   * A path that is missing, a folder or of another kind is dropped without a word. Any other that can't be looked at, or not soon,
   * is handed over all the same: the window then opens the file, or tells why it can't, such as a network drive that has gone.
   */
  private async describePending(): Promise<FileDescriptor[]> {
    const paths = this.pendingPaths.splice(0);
    return (await Promise.all(paths.map(path => this.describe(path)))).filter(file => file !== null);
  }

  private async describe(path: string): Promise<FileDescriptor | null> {
    const { files } = this.stores;
    try {
      const described = await unlessMissing(inTime(files.descriptor(path), files.undescribed(path)));
      return described ?? (hasUnreadableName(path) ? files.undescribed(path) : null);
    } catch (error) {
      return errorCodeOf(error) === undefined ? null : files.undescribed(path);
    }
  }
}
