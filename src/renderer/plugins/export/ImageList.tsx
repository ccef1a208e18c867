// The images that are to become pages, in an order that is changed by dragging or by the arrows.
import { ArrowDown, ArrowUp, FileImage, X } from 'lucide-react';
import { useState } from 'react';
import { IconButton } from '../../kit/Button';
import { formatBytes } from '../../kit/formatBytes';
import { useObjectUrl } from '../../kit/useObjectUrl';

export interface ImageItem {
  id: number;
  name: string;
  bytes: ArrayBuffer;
}

export function ImageList({ images, onChange }: { images: ImageItem[]; onChange(images: ImageItem[]): void }) {
  const [dragged, setDragged] = useState<number>();
  const move = (from: number, to: number) => onChange(images.toSpliced(from, 1).toSpliced(to, 0, images[from]!));
  return (
    <ol aria-label="Images" className="list export-images">
      {images.map(({ id, name, bytes }, index) => (
        <li
          key={id}
          draggable
          onDragStart={() => setDragged(index)}
          onDragEnd={() => setDragged(undefined)}
          onDragOver={event => event.preventDefault()}
          onDrop={event => {
            event.preventDefault();
            if (dragged !== undefined) move(dragged, index);
          }}
        >
          <small className="muted">{index + 1}</small>
          <Thumbnail bytes={bytes} />
          <span className="cut" title={name}>
            {name}
          </span>
          <small className="end muted">{formatBytes(bytes.byteLength)}</small>
          <IconButton label={`Move ${name} up`} disabled={index === 0} onClick={() => move(index, index - 1)}>
            <ArrowUp />
          </IconButton>
          <IconButton label={`Move ${name} down`} disabled={index === images.length - 1} onClick={() => move(index, index + 1)}>
            <ArrowDown />
          </IconButton>
          <IconButton label={`Remove ${name}`} onClick={() => onChange(images.toSpliced(index, 1))}>
            <X />
          </IconButton>
        </li>
      ))}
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
