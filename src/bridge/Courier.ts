// Hands large data to the main process by way of a file in memory.

/** To copy more at once would hold up the page. */
const PIECE_BYTES = 8 * 2 ** 20;

export class Courier {
  private readonly worker = new Worker('/courier.js');

  async write(bytes: ArrayBuffer): Promise<void> {
    for (let at = 0; at < bytes.byteLength; at += PIECE_BYTES) {
      const piece = bytes.slice(at, at + PIECE_BYTES);
      const size = piece.byteLength;
      if ((await this.send(piece, at)) !== size) throw new Error('The data could not be written.');
    }
  }

  private send(bytes: ArrayBuffer, at: number): Promise<number> {
    return new Promise((resolve, reject) => {
      this.worker.onmessage = ({ data }: MessageEvent<number>) => resolve(data);
      this.worker.onerror = () => reject(new Error('The data could not be written.'));
      this.worker.postMessage({ bytes, at }, [bytes]);
    });
  }
}
