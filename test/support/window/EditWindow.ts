// The real window in Edit mode.
import { expect } from 'vitest';
import { ToolWindow, type Place } from './ToolWindow';

export class EditWindow extends ToolWindow {
  static open(bytes: Uint8Array, width: number): Promise<EditWindow> {
    return new EditWindow(width).start('Edit', bytes);
  }

  /** Waits until the inspector shows these X, Y, width and height, each within `tolerance`, and nothing is under way. */
  async expectBox(box: number[], tolerance = 0.01): Promise<void> {
    const fields = this.page.locator('.object-place input[type="number"]:enabled');
    const shown = () => fields.evaluateAll(inputs => inputs.map(input => (input as HTMLInputElement).valueAsNumber));
    const rounded = async () =>
      (await shown()).map((value, index) => (Math.abs(value - box[index]!) <= tolerance ? box[index] : value));
    await expect.poll(rounded).toEqual(box);
    await this.page.locator('.edit-preview').waitFor({ state: 'detached' });
  }

  /** Hands files or markup to the element under the place, or to that with the focus, as the system would. */
  async transfer(type: 'paste' | 'drop', data: { png?: Uint8Array; html?: string }, place?: Place): Promise<void> {
    const point = place && (await this.inWindow(place));
    await this.page.evaluate(
      ({ type, bytes, html, point }) => {
        const transfer = new DataTransfer();
        if (bytes) transfer.items.add(new File([new Uint8Array(bytes)], 'picture.png', { type: 'image/png' }));
        if (html) transfer.setData('text/html', html);
        const options = { bubbles: true, cancelable: true, clientX: point?.[0], clientY: point?.[1] };
        const target = point ? document.elementFromPoint(...point) : document.activeElement;
        target!.dispatchEvent(
          type === 'drop'
            ? new DragEvent(type, { ...options, dataTransfer: transfer })
            : new ClipboardEvent(type, { ...options, clipboardData: transfer }),
        );
      },
      { type, bytes: data.png && [...data.png], html: data.html, point },
    );
  }
}
