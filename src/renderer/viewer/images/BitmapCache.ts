// Decoded images, kept in the order of their use up to a number of bytes.
export const MiB = 2 ** 20;

const bytesOf = (image: ImageBitmap) => image.width * image.height * 4;

/** It owns its images and frees them at any `set`: draw what `get` answers at once, and don't keep it. */
export class BitmapCache {
  /** From the least to the most recently used. */
  private readonly images = new Map<string, ImageBitmap>();
  private bytes = 0;

  constructor(private readonly limit = 96 * MiB) {}

  get size(): number {
    return this.images.size;
  }

  get(key: string): ImageBitmap | undefined {
    const image = this.images.get(key);
    if (!image) return undefined;
    this.images.delete(key);
    this.images.set(key, image);
    return image;
  }

  /** The newest image always stays, even when it alone is over the limit. */
  set(key: string, image: ImageBitmap): void {
    this.release(key);
    this.images.set(key, image);
    this.bytes += bytesOf(image);
    for (const oldest of this.images.keys()) {
      if (this.bytes <= this.limit || oldest === key) break;
      this.release(oldest);
    }
  }

  keepOnly(wanted: (key: string) => boolean): void {
    for (const key of this.images.keys()) if (!wanted(key)) this.release(key);
  }

  clear(): void {
    this.keepOnly(() => false);
  }

  private release(key: string): void {
    const image = this.images.get(key);
    if (!image) return;
    this.bytes -= bytesOf(image);
    this.images.delete(key);
    image.close();
  }
}
