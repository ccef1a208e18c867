// The application's mark, which is also its window's icon. Its colours are its own, in every theme.

export function Mark({ size }: { size: number }) {
  return <img src="/icon.svg" width={size} height={size} alt="" draggable={false} />;
}
