import { LOGO_PATH } from "./logoPath.ts";

/** The client's mark. Its class gives size and colour. */
export function Logo({ className }: { className?: string }) {
  return (
    <svg viewBox="0 0 1080 1228" fill="currentColor" className={className} aria-hidden>
      <path fillRule="evenodd" d={LOGO_PATH} />
    </svg>
  );
}
