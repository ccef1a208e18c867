// The application's mark. Its colours are its own, in every theme.
import mark from './mark.svg';

export function Mark({ size }: { size: number }) {
  return <img src={mark} width={size} height={size} alt="" draggable={false} />;
}
