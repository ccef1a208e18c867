// Fills and empties the canvases of pages and thumbnails.

export function paintCanvas(canvas: HTMLCanvasElement, image: ImageBitmap): void {
  canvas.width = image.width;
  canvas.height = image.height;
  canvas.getContext('2d', { alpha: false })?.drawImage(image, 0, 0);
}

/** Frees the pixels now; the garbage collector may take minutes. */
export function emptyCanvas(canvas: HTMLCanvasElement): void {
  canvas.width = canvas.height = 0;
}
