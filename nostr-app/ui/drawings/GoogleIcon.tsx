/**
 * Draws a single-path Google mark that takes the surrounding text colour and carries its name as
 * title.
 */
export function GoogleIcon({ className }: { className?: string }) {
  return (
    <svg viewBox="0 0 24 24" fill="currentColor" className={className} role="img">
      <title>Google</title>
      <path d="M12 10.2h9.43A9.6 9.6 0 1 1 18.67 5.1L16.1 7.76a5.9 5.9 0 1 0 1.48 6.14H12z" />
    </svg>
  );
}
