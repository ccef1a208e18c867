// The application's mark. Its colours are its own, in every theme.

export function Mark({ size }: { size: number }) {
  return (
    <svg width={size} height={size} viewBox="0 0 32 32" aria-hidden>
      <rect width="32" height="32" rx="7.5" fill="#0a6577" />
      <path
        fill="#fff"
        fillRule="evenodd"
        d="M9 6.5h8.7a6.6 6.6 0 0 1 0 13.2h-3.9v1.2L9 25.7zm4.8 4.2v4.8h3.5a2.4 2.4 0 0 0 0-4.8z"
      />
      <path fill="#8fd3df" d="M13.8 20.9v4.8H9z" />
    </svg>
  );
}
