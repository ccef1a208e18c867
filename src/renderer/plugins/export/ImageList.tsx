// The images that are to become pages, in an order that is changed by dragging or by the arrows.
import { FileImage, Images } from 'lucide-react';
import { useState } from 'react';
import { formatBytes } from '../../kit/formatBytes';
import { EmptyState } from '../../kit/messages';
import { OrderButtons, withItemMoved } from '../../kit/OrderButtons';
import { useObjectUrl } from '../../kit/useObjectUrl';

export interface ImageItem {
  id: number;
  name: string;
  bytes: ArrayBuffer;
}

export function ImageList({ images, onChange }: { images: ImageItem[]; onChange(images: ImageItem[]): void }) {
  const [dragged, setDragged] = useState<number>();
  return (
    <ol aria-label="Images" className="list box export-images">
      {images.map(({ id, name, bytes }, index) => (
        <li
          key={id}
          draggable
          onDragStart={() => setDragged(index)}
          onDragEnd={() => setDragged(undefined)}
          onDragOver={event => event.preventDefault()}
          onDrop={event => {
            // The window opens a file, wherever that is dropped.
            if (dragged === undefined) return;
            event.preventDefault();
            onChange(withItemMoved(images, dragged, index));
          }}
        >
          <small className="muted">{index + 1}</small>
          <Thumbnail bytes={bytes} />
          <span className="cut" title={name}>
            {name}
          </span>
          <small className="muted">· {formatBytes(bytes.byteLength)}</small>
          <OrderButtons items={images} index={index} onChange={onChange} />
        </li>
      ))}
      {images.length === 0 && (
        <li>
          <EmptyState icon={Images}>Add images to make pages of them.</EmptyState>
        </li>
      )}
    </ol>
  );
}

function Thumbnail({ bytes }: { bytes: ArrayBuffer }) {
  const url = useObjectUrl(bytes, '');
  const [hasFailed, setHasFailed] = useState(false);
  return (
    <span className="picture">
      {url && !hasFailed ? (
        <img src={url} alt="" loading="lazy" decoding="async" draggable={false} onError={() => setHasFailed(true)} />
      ) : (
        <FileImage />
      )}
    </span>
  );
}
